#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/scene_object.h"
#include "game/driving/cameras/clear_view.h"
#include "game/run/run_rules.h"
#include "game/shell/game_mode_base.h"

namespace game {
class PublishedLevel;

class InputiPhone;
class Run;
class TrickMachine;
class UILightSimple;
class UITimerCountDown;
class UITrick;
enum class PauseMenuAction;
struct PauseLoss;
struct TruckAsset;

// The objects of a level that a run needs.
struct RunPlace {
    struct Pose {
        engine::Vec3 position;
        engine::Quat rotation;

        static Pose On(const engine::Transform&);  // the pose of this place, but upright
    };
    struct Opponent {
        Pose start;
        const TruckAsset* truck = nullptr;  // none: any truck except the player's
    };

    Pose start = {};
    std::vector<Opponent> opponents = {};
    std::vector<engine::Vec3> tvCameras = {};         // positions of the cameras beside the track
    const engine::Transform* arenaCameras = nullptr;  // holds the cameras of an arena in the career
    std::function<engine::Task<>()> flight = {};      // cameras show the level. Stopped when the player taps
    const LevelAsset* level = nullptr;                // only set in the career
    // A player's level. If neither this nor `level` is set, it is a test drive
    std::shared_ptr<PublishedLevel> published = {};
};

// Calls from a run to its mode, in the order in which they happen. A GameModeBase, a behaviour in a level and a networked
// runner can all implement it.
class IRunMode {
public:
    enum class End { TimeUp, Finished, GivenUp };

    virtual void OnReady(Run&) {}  // all trucks stand, and nobody drives: displays can be made now
    // The player sits in the truck. With Start::Told, the mode starts its own countdown here
    virtual void OnCountdown(Run&) {}
    virtual void OnGo(Run&) {}
    virtual void OnRun(Run&) {}          // called in each frame after OnGo
    virtual void OnOver(Run&, End) = 0;  // the truck halts, the controls are gone, the replay is closed: now the results

    virtual void OnMenu(Run&, PauseMenuAction) = 0;
    // What the player would lose by this choice. The pause menu asks them first
    virtual PauseLoss WouldLose(Run&, PauseMenuAction) = 0;
    virtual void OnNewTruck(Run&) {}                                         // called after a repair has replaced the truck
    virtual std::optional<RunPlace::Pose> RespawnPlace(Run&) { return {}; }  // nothing: the truck respawns where it is
    virtual void OnRespawned(Run&) {}
    virtual bool CanRepairInPlace() const { return false; }  // true: a repair keeps the truck, and the run goes on
    virtual void RepairInPlace(Run&) {}
    virtual double Now() const;  // seconds of game time. Online: the session's, so that all clocks agree

protected:
    ~IRunMode() = default;
};

// Leads a player through one run: truck, opponents, flight, lights, clock, replay, halt. Whatever it creates is removed with
// it.
//     run.emplace(*this, Rules::Freestyle(level), place);
//     run->Begin();   // the calls of IRunMode follow by themselves
//     run->Update();  // each frame
class Run final : public IRespawnMode {
public:
    enum class Phase { Idle, Showing, Countdown, Running, Over };

    // Without a truck, it makes the one of the player's profile. A truck that is given stays when the run ends.
    Run(IRunMode&, RunRules, RunPlace, TruckRoot* truck = nullptr);
    ~Run() override;
    Run(const Run&) = delete;

    void Begin();   // starts again with the flight and the countdown, with the same truck
    void Update();  // call it each frame

    // Starts the run at this time of IRunMode::Now, for Start::Told. Players who come late have less time left
    void GoAt(double time);
    // While it is on, nobody drives, as between two rounds. `pullsUp`: the truck brakes meanwhile
    void Hold(bool, bool pullsUp = false);
    void KeepTruck() { ownsTruck_ = false; }  // leaves the truck in the scene when the run ends
    void Finish() { End(IRunMode::End::Finished); }
    void GiveUp() { End(IRunMode::End::GivenUp); }  // no replay is kept, unless the mode finishes that
    void OfferMenu();  // the pause menu works behind the results, too. Call it in IRunMode::OnOver

    Phase CurrentPhase() const { return phase_; }
    bool Running() const { return phase_ == Phase::Running; }
    double Seconds() const;  // seconds since the start; 0 before it
    const RunRules& Rules() const { return rules_; }
    const RunPlace& Place() const { return place_; }
    TruckRoot& Truck() const;                              // the truck of this run; a repair replaces it
    InputiPhone* Driver() const { return driver_.get(); }  // nullptr before the countdown
    std::span<const engine::Ref<TruckRoot>> Opponents() const { return opponents_; }

    // ---- Displays. `name` is that of the template, such as "ui_drag"
    template <class T> T& CreateDisplay(const char* name) { return *MakeDisplay(name).template Get<T>(); }
    UITrick* Tricks() const;            // nullptr: tricks don't count in this run
    void ShowClock(UITimerCountDown&);  // starts a clock on the mode's own display, with the time that the rules give
    void ShowDisplays(bool);            // hides the displays for a photo

    // ---- The truck's buttons
    void Respawn() override;
    bool CanReloadTruck() const override { return rules_.repair && Running() && !held_; }
    void OnTruckWillReload(TruckRoot& old) override;
    void OnTruckReloaded(TruckRoot& fresh) override;
    bool CanRepairInPlace() const override { return Running() && !held_ && mode_.CanRepairInPlace(); }
    void RepairInPlace() override { mode_.RepairInPlace(*this); }

private:
    void CreateControls();
    void ListenToMenu();
    void PlaceTruck(TruckRoot&);
    void PlaceOpponents();
    engine::SceneObject& MakeDisplay(const char* name);
    void Fly();
    void CountDown();
    void Go();
    void End(IRunMode::End);

    IRunMode& mode_;
    const RunRules rules_;
    const RunPlace place_;
    Phase phase_ = Phase::Idle;

    engine::Ref<TruckRoot> truck_;
    bool ownsTruck_;
    std::vector<engine::Ref<TruckRoot>> opponents_;
    std::optional<ClearView> view_;  // only with opponents
    std::shared_ptr<InputiPhone> driver_;
    std::shared_ptr<TrickMachine> score_;  // keeps the score while the truck is being repaired
    bool held_ = false, hadTractionControl_ = true;

    engine::Ref<UITrick> tricks_;
    engine::Ref<UILightSimple> lights_;
    engine::Ref<UITimerCountDown> clock_;
    engine::Subscription pauseTapped_, timeUp_;
    engine::Task<> flight_;
    std::optional<double> goAt_;
    double wentAt_ = 0, endedAt_ = 0;
};

}  // namespace game
