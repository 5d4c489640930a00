#pragma once

#include <functional>
#include <optional>

#include "game/driving/hud/drag/staging_lights.h"
#include "game/run/drag/gate_guide.h"
#include "game/run/drag/heat_result.h"
#include "game/run/drag_start.h"
#include "game/run/run.h"

namespace game {
class RacingLine;
struct TrackNode;
}  // namespace game

namespace engine {
class Body;
}

namespace game {

class PropHitReporter;
class UIDrag;

// One race of the player against the computer: both trucks on their lanes, the start lights, the launch, the gates, the
// finish.
class Heat final : public IRunMode {
public:
    struct Lane {
        RunPlace::Pose start;
        engine::Ref<RacingLine> line;
        float length = 0;  // metres
    };
    struct Setting {
        RunRules rules;
        RunPlace place;  // the lanes say where trucks start
        Lane player, competitor;
        const LevelAsset& level;
        float bestTime = 0;          // the player's best time in seconds, to be shown
        bool isBeginner = false;     // the player is told what to do, even if they have finished here before
        TruckRoot* truck = nullptr;  // the player's truck, if it exists already
        float penalty = 0;           // seconds that are added for each loose prop that is hit
        std::function<void()> onGo = {};
        std::function<void(PauseMenuAction)> onMenu;
        std::function<PauseLoss(PauseMenuAction)> wouldLose;
        std::function<void()> onOver;  // called when there is a result
    };

    Heat(Setting, Fixture::Pair);
    ~Heat();

    void Begin() { run_.Begin(); }
    void ManualUpdate() { run_.Update(); }
    void ManualFixedUpdate();
    void GiveUp() { HasFinished() ? run_.Finish() : run_.GiveUp(); }  // a time that was already driven counts

    Run& Race() { return run_; }
    const Run& Race() const { return run_; }
    const HeatResult& Result() const { return *result_; }
    void ShowPanel(bool);  // hides the panel for photos
    bool WasGivenUp() const { return forfeit_; }
    // Whether the player has finished; the opponent may still be on the way
    bool HasFinished() const { return bool(resultAt_); }
    // The runs of both trucks, for the fixture. Call it only once there is a result
    std::pair<Fixture::Run, Fixture::Run> Runs() const;

    const TruckAsset &competitorOne, &competitorTwo;  // the player's truck, the opponent's truck

    void OnReady(Run&) override;
    void OnCountdown(Run&) override;
    void OnGo(Run&) override;
    void OnRun(Run&) override;
    void OnOver(Run&, End) override;
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    std::optional<RunPlace::Pose> RespawnPlace(Run&) override;
    void OnRespawned(Run&) override;

private:
    using TrackNode = game::TrackNode;

    // A best time of 0: the player has never finished here
    bool NeedsAdvice() const { return setting_.isBeginner || setting_.bestTime <= 0; }
    void ShowNames();
    void WatchForProps();
    double SecondsLeft() const { return setting_.rules.seconds - run_.Seconds(); }
    float Penalty() const { return setting_.penalty * float(propsHit_.size()); }  // seconds
    void ShowLead();
    void TellTimeLeft();
    void CheckpointReachedPlayer(const TrackNode&);
    void PullUp();
    void CheckpointReachedCompetitor(const TrackNode&);

    const Setting setting_;
    const Fixture::Pair pair_;
    Run run_;
    engine::Ref<UIDrag> display_;
    std::optional<DragStart> start_;
    std::optional<GateGuide> guide_;  // until the player has finished
    double green_ = 0, nextLead_ = 0;
    int secondsLeft_ = 0;             // the number of seconds that was announced last
    std::optional<double> resultAt_;  // when the race ends; only set once the player has finished
    std::vector<engine::Ref<PropHitReporter>> reporters_;
    std::vector<const engine::Body*> propsHit_;
    float competitorReaction_;
    std::optional<HeatResult> result_;
    bool forfeit_ = false;
};

}  // namespace game
