#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "game/driving/hud/drag/staging_lights.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/modes/career/knockout/heat_result.h"
#include "game/shell/game_mode_base.h"

namespace game {

class InputiPhone;
class Level;
class UIDrag;

// One race of the player against a computer: both trucks on their lanes, the lights, the launch, the gates, the finish.
// Nothing of it runs on once it is destroyed. The trucks stay; they are the mode's to remove.
class Heat final : public IRespawnMode {
public:
    struct Setting {
        GameModeBase& mode;
        Level& level;
        const LevelAsset& levelAsset;
        UIDrag& display;
        bool sideBySide;
        std::function<void()> onGo, onOver;  // the second: the result is due
    };

    Heat(Setting, Fixture::Pair);  // the player's truck of the last race is used again
    ~Heat() override;

    void BeginStaging();  // hands the truck to the player; the lights follow by themselves
    void OnLightChanged(UILights::Side, UILights::Lights);
    void ManualUpdate();
    void ManualFixedUpdate();
    void Respawn() override;

    const HeatResult& Judge(bool forfeit);  // ends it, though the trucks roll on
    void SetPair(Fixture&) const;           // after that

    const TruckAsset &competitorOne, &competitorTwo;  // the player's, the opponent's
    std::shared_ptr<InputiPhone> iphone;              // from the staging on

private:
    enum class Phase { Waiting, Lights, Dragging, Finished, Judged };

    void PlacePlayer();
    void PlaceCompetitor();
    void Go();
    void Launch();
    void AllowThrottle(float delay);
    void AllowedBoost();
    void UpdatePositions();
    void CheckpointReachedPlayer(const TrackNode&);
    void CheckpointReachedCompetitor(const TrackNode&);
    void WatchCompetitor();
    void ResultIn(float seconds);

    const Setting setting;
    const Fixture::Pair pair;
    RacingLine &playerLine, &competitorLine;
    engine::Ref<CarController> player, competitor;

    Phase phase = Phase::Waiting;
    double startTime = 0, lastUpdateLead = 0;
    float reactionTime = 0, competitorReactionTime;  // 0: not yet; -1: too early
    bool addingBoost = false;                        // the moment after green in which the pedal earns it
    std::optional<HeatResult> result;
    bool forfeit = false, competitorCounts = false;  // the second: his times were complete for the result
    Delayed endDragRaceDelay, allowThrottleDelay, removeBoostDelay, finishBoostDelay;
};

}  // namespace game
