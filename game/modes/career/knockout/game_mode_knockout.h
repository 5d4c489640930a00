#pragma once

#include <optional>

#include "engine/core/event.h"
#include "game/data/records/championship.h"
#include "game/modes/career/knockout/heat.h"
#include "game/modes/career/knockout/round_screens.h"

namespace engine::ui::sprite {
class Control;
}

namespace game {

class UIEndScreen;
enum class PauseMenuAction;

// What is on the screen, and so what a tap does.
enum class GameModeDragState {
    None,
    StartingCameras,
    Dragging = 3,  // from the staging on
    DragFinished,  // the result of one race
    DragEnded,     // a tap has been taken, and its effect is on the way
    ShowQualify,
    ShowQualifyKnockout,
    ShowSemiFinal1,
    ShowSemiFinal2,
    ShowFinal,
    FinalShown,  // the results of the event
    NextDrag = 13,
};

// An event of the career in which twelve trucks race in pairs until one is left. The player drives his own races.
// Source files: game_mode_knockout.cpp (from race to race), knockout_results.cpp (the end of the event).
class GameModeKnockout : public GameModeBase {
public:
    GameModeDragState state = GameModeDragState::None;

    bool HasInterstitial() const override { return !sideBySide; }
    bool IsGameplayMode() const override { return true; }
    bool IsTimed() const override { return true; }
    MechanicalFailureScope FailureScope() const override;

    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    void Loaded(GameModeMachine&) override;
    void ManualUpdate(GameModeMachine&) override;
    void ManualFixedUpdate(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

protected:
    struct Entry {
        int level;
        bool sideBySide, enabledVehicles = true;
        std::optional<ChampionshipResults> championshipResults = {};  // the run that it is an event of
        bool skipCameraPan;
    };
    explicit GameModeKnockout(Entry);  // throws for a level that does not exist

private:
    void DrawEntrants();
    void CreateDisplays();
    void TakeTaps(engine::ui::sprite::Control&);
    void InputDelegate();
    void InputPauseDelegate(PauseMenuAction);
    void Screenshot();

    // In the order of a race.
    engine::Task<> NextDrag(bool ignorePan, bool retry);
    void CleanDrag();
    engine::Task<> ResetLevel();
    void BeginDrag(bool ignorePan);
    void VersusCamera(std::size_t leg);
    void BeginStaging();
    void Go();
    void EndDragRace(bool forfeit);
    void RetryStage();
    void EndDrag();
    void QualifyKnockout();
    void CloseRounds();
    void NextDragSkipPan();

    // knockout_results.cpp
    void ReportTimes() const;
    void DragFinished();
    void Leave();

    Entry entry;
    const bool sideBySide;
    const LevelAsset& levelAsset;
    TruckAsset& profileTruck;
    std::vector<TruckAsset*> competitors;
    std::optional<Fixture> fixture;
    std::optional<Fixture::Pair> pair;  // the player's
    std::optional<Heat> heat;
    std::optional<Bracket> bracket;
    std::optional<int> levelUnlocked;
    std::string replayEvent;  // under which its races are kept as one show
    int replayRound = 0;
    GameModeDragState stateBefore = GameModeDragState::None;  // in the last frame

    engine::Ref<Level> loadedLevel;
    engine::Ref<UIDrag> dragInstance;
    engine::Ref<UIEndDragRace> endDragRace;
    engine::Ref<UIEndDragQualify> endQualify;
    engine::Ref<UIEndScreen> endScreen;
    engine::Subscription pauseTapped;
};

// With a race to qualify. The last argument leaves out the look at both trucks before the first one.
class GameModeDrag final : public GameModeKnockout {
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
