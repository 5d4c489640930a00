#pragma once

#include <functional>
#include <optional>

#include "engine/core/turns.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/replay/ghost/ghost_pace.h"
#include "game/replay/ghost/ghost_scoreboard.h"
#include "game/replay/ghost/ghost_truck.h"

namespace game {
class PublishedLevel;

// On a level of the community, another player's best run drives beside the player's. In freestyle and drag races a
// scoreboard shows where the player stands, even without the ghost's truck. There is at most one, and it goes with the game
// mode.
class ReplayGhost final : public UXMLController {
public:
    using Level = PublishedLevel;
    static constexpr std::string_view ScoredMode = "Freestyle", DragMode = "Drag";
    static constexpr double StatusSeconds = 4, PassedSeconds = 2;

    static bool Wanted();        // false until the player asks for a ghost
    static bool LeagueWanted();  // true until the player declines
    static void SetWanted(bool);
    static bool Laddered(std::string_view mode) { return mode == ScoredMode || mode == DragMode; }

    static void BeginRun(std::string mode, const Level*, TruckRoot* player, std::optional<std::string> league = {});
    static void SetPlayer(TruckRoot&);                     // call it when a repair has given the player another truck
    static void SetClock(std::function<float()> seconds);  // without a clock, the ghost goes by game time
    static void Hold();                                    // keeps the ghost at its start until the next run
    static void Finish();
    static void Stop();
    static TruckRoot* Truck();  // nullptr: there is none

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kRecorders;
    static void Describe(engine::Type<ReplayGhost>&);

private:
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;
    void OnModeChanging(const std::string&) { Stop(); }

    void Run(Rivals::Course, std::string revision, bool wanted);
    engine::Task<> LoadLadderAsync();
    engine::Task<> LoadAsync(std::string revision);
    void Spawn(const ReplayRecording::Shared&);
    void ShowStatus(std::string text, double seconds);

    float Elapsed() const;
    float GhostTimeScale() const;
    GhostScoreboard::Standing PlayerStanding(float elapsed, float ghostTime);
    void UpdateScoreboard(bool visible, float elapsed, float ghostTime);

    static inline engine::Ref<ReplayGhost> instance_;
    Rivals::Course course_;
    engine::Ref<TruckRoot> player_;
    bool wanted_ = false, running_ = false;
    std::optional<double> start_;  // none: the ghost is held
    std::function<float()> clock_;
    std::optional<float> finish_;  // the player's time in a drag race: the clock runs on for the rival

    ReplayRecording::Shared recording_;
    std::optional<GhostTruck> ghost_;
    GhostPace pace_;
    Rivals::Ladder board_;
    engine::Task<> loading_, loadingLadder_;

    std::optional<GhostScoreboard> scoreboard_;  // only set once the scoreboard's elements were found
    doc::Ptr<doc::Label> status_;
    std::string statusText_;
    double statusUntil_ = 0;
};

}  // namespace game
