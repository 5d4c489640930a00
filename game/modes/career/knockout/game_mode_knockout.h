#pragma once

#include <optional>

#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"
#include "game/modes/career/knockout/round_screens.h"
#include "game/run/drag/knockout.h"

namespace game {

class Level;
class UIEndScreen;

// An event of the career in which twelve trucks race in pairs until one is left. `Knockout` leads from race to race.
// Source files: game_mode_knockout.cpp (arena and races), knockout_results.cpp (the end of the event).
class GameModeKnockout : public GameModeBase, public Knockout::Host {
public:
    bool IsGameplayMode() const override { return true; }
    bool IsTimed() const override { return true; }
    MechanicalFailureScope FailureScope() const override;

    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    void Loaded(GameModeMachine&) override;
    void ManualUpdate(GameModeMachine&) override { knockout_->ManualUpdate(); }
    void ManualFixedUpdate(GameModeMachine&) override { knockout_->ManualFixedUpdate(); }
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

protected:
    struct Entry {
        int level;
        bool sideBySide, enabledVehicles = true;
        std::optional<ChampionshipResults> championshipResults = {};  // the championship run that this event belongs to
        bool skipCameraPan;
    };
    explicit GameModeKnockout(Entry);  // throws for a level that does not exist

private:
    void CreateDisplays();
    Fixture DrawEntrants();
    engine::Task<> Play();
    void OnMenu(PauseMenuAction);

    engine::Task<> ResetLevel() override;
    Heat::Setting NextHeat(const Fixture::Pair&, bool look) override;
    void Go();
    engine::Task<bool> ShowHeat(Heat&, bool mayRetry) override;
    engine::Task<bool> AfterHeat(engine::Task<bool> result);
    engine::Task<> ShowQualifying(const Fixture&) override;
    engine::Task<> ShowBracket() override;
    void OnRoundClosed(const Fixture&) override;
    void OnJudged(bool goesOn) override;

    // knockout_results.cpp
    void OnRaced(const Fixture&) override;
    void PayInAdvance(int cash);  // replaces what was paid in advance before
    void OnDecided(const Fixture&) override;
    void ShowResults();

    Entry entry_;
    const bool sideBySide_;
    const LevelAsset& levelAsset_;
    const LevelAsset othersPace_;  // the same level. Its times decide the heats that the player doesn't see
    TruckAsset& profileTruck_;
    std::vector<TruckAsset*> competitors_;
    std::shared_ptr<Knockout> knockout_;
    std::optional<Bracket> bracket_;
    std::optional<int> levelUnlocked_;
    std::string replayEvent_;  // the id under which replays of all its races are joined to one show
    int replayRound_ = 0;
    int advance_ = 0;  // the cash that was paid in advance

    engine::Ref<Level> loadedLevel_;
    engine::Ref<UIEndDragRace> endDragRace_;
    engine::Ref<UIEndDragQualify> endQualify_;
    engine::Ref<UIEndScreen> endScreen_;
    engine::Task<> playing_;
};

// A drag event, which begins with a race to qualify. `skipCameraPan` leaves out the camera flight to both trucks before the
// first race.
class GameModeDrag : public GameModeKnockout {
public:
    GameModeDrag(int level, bool enabledVehicles, bool skipCameraPan)
        : GameModeKnockout({level, false, enabledVehicles, {}, skipCameraPan}) {}
    GameModeDrag(int level, ChampionshipResults run, bool skipCameraPan)
        : GameModeKnockout({level, false, true, std::move(run), skipCameraPan}) {}
};

// Begins with the quarter final, against opponents that have all the power their trucks can have.
class GameModeSideBySide final : public GameModeKnockout {
public:
    GameModeSideBySide(int level, bool skipCameraPan) : GameModeKnockout({level, true, true, {}, skipCameraPan}) {}
};

}  // namespace game
