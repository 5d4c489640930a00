#include "game/modes/career/game_mode_freestyle.h"

#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/achievements.h"
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/composite_format.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/career_event.h"
#include "game/modes/career/results_table.h"
#include "game/replay/session/replay_session.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/services/adverts.h"
#include "game/shell/sound_manager.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr int kOpponents = 11;

GameModeFreestyle::GameModeFreestyle(int level, bool, bool allowUnlocking, bool firstEvent)
    : GameModeArena("GameModeFreestyle", level),
      competitors(Database::Trucks(kOpponents, true, &player)),
      allowUnlocking(allowUnlocking),
      firstEvent(firstEvent) {
    Database::SetDifficulties(competitors);
    ChampionshipInfo::Current = nullptr;
}

GameModeFreestyle::GameModeFreestyle(int level, ChampionshipResults run, bool, bool allowUnlocking)
    : GameModeArena("GameModeFreestyle", level),
      championshipResults(std::move(run)),
      competitors(Database::FindChampionshipTrucks(championshipResults->OID)),
      allowUnlocking(allowUnlocking) {}

MechanicalFailureScope GameModeFreestyle::FailureScope() const {
    return championshipResults ? MechanicalFailureScope::Championship : MechanicalFailureScope::SinglePlayer;
}

std::shared_ptr<GameModeBase> GameModeFreestyle::Restarted() const {
    if (championshipResults) return std::make_shared<GameModeFreestyle>(levelAsset.OID, *championshipResults, true, true);
    return std::make_shared<GameModeFreestyle>(levelAsset.OID, true, true, false);
}

// ---- The run

void GameModeFreestyle::OnLevel(Level& level) {
    std::vector<TruckAsset*> others = competitors;
    std::erase(others, &player);
    level.ShowLineup(others);

    endScreen = Generator::UI::CreateImmediate("ui_end_screen", typeName, "ui_end_screen").Get<UIEndScreen>();
    endScreen->SetVisibility(false);
    endScreen->screenButton->input = [this](const ui::sprite::Input& pointer) {
        if (pointer.gesture == ui::sprite::Gesture::Tap) Continue();
    };
}

void GameModeFreestyle::OnCountdown(Run& run) {
    CurrentAdverts().Load("double_earnings");
    run.Driver()->SetDefaultTCSState(false);
    UIButtonDrive::Instance()->Hud().SetVisible(DriveControl::Respawn, false);
}

void GameModeFreestyle::OnGo(Run& run) {
    GameModeArena::OnGo(run);
    Delay(0.5f, [] {
        if (auto* controls = UIButtonDrive::Instance()) controls->Hud().SetVisible(DriveControl::Respawn, true);
    });
    if (championshipResults) ReplaySession::SetChampionship(&*championshipResults);
}

// ---- Its end

void GameModeFreestyle::OnOver(Run& run, End how) {
    forfeit = how == End::GivenUp;
    UIPause::SetDelegate([this, &run](PauseMenuAction action) { OnMenu(run, action); });
    UIPause::ShowEndRun(false);
    if (forfeit) return ShowResults();
    run.Tricks()->timer->SetVisibility(false);
    run.Tricks()->EndScore();
    OpenPhotoScreen([this] { ShowResults(); }, {run.Tricks()});
}

void GameModeFreestyle::ShowResults() {
    results = Results::Shown;
    run->Tricks()->SetVisibility(false);

    const CarController& truck = run->Truck();
    const FreestyleResults event(championshipResults ? championshipResults->championship : 0, levelAsset.OID);
    const FreestyleRanking ranking =
        RankFreestyle(levelAsset, competitors, player, forfeit ? 0 : truck.trickController->Total, event);
    if (!forfeit) ReplaySession::SetResult(ranking.player.position, int(ranking.results.size()), 0, false);
    const Winnings winnings = FreestyleWinnings(levelAsset, ranking.player, truck.trickController->StuckTricks);
    endScreen->SetVisibility(true);
    endScreen->ShowWinnings(winnings.money, winnings.sponsor, truck.damageController->Total(), "freestyle");
    endScreen->OnCheckRacePosition(int(ranking.playerPosition) + 1);
    std::vector<ResultsRow> rows;
    for (const FreestyleResult& result : ranking.results)
        rows.push_back(
            {result.truck, result.isPlayer, FormatNumber(result.points, "N0"), Prize(levelAsset, result.position)});
    FillResultsTable(*endScreen->positions, rows);
    Record(ranking);
}

// All that outlasts the run, but the cash: the end screen pays that.
void GameModeFreestyle::Record(const FreestyleRanking& ranking) {
    Database::SetFreestyleScore(ranking.player);
    if (ranking.playerPosition == 0 && allowUnlocking)
        levelUnlocked = UnlockPrizeLevel(levelAsset, championshipResults.has_value());
    if (ranking.player.position == 1) CheckAchievementsOnFinish(run->Truck().damageController->Total());
    if (ranking.player.points > 1'000'000) Database::ReportAchievement("ONEMILLION");
    ReportScore("FREESTYLE_" + std::to_string(levelAsset.OID), ranking.player.points);
    if (championshipResults) {
        std::vector<int> positions;
        for (const FreestyleResult& result : ranking.results) positions.push_back(result.truck);
        Database::AddChampionshipResults(*championshipResults, positions);
        ReplaySession::SetChampionship(&*championshipResults);
    }
    if (ranking.playerPosition < 3 && !firstEvent) CountUp("TOP_3_WINS");
}

void GameModeFreestyle::ManualUpdate(GameModeMachine& machine) {
    GameModeArena::ManualUpdate(machine);
    // Not the press that closed the pause menu or the photo screen.
    const bool shown = results == Results::Shown && !UIPause::IsPaused();
    if (std::exchange(resultsBefore, shown) && PlayerActions::Select.IsDown()) Continue();
}

void GameModeFreestyle::Continue() {
    if (results != Results::Shown) return;
    results = Results::Left;
    SoundManager::Play("TAP");
    LeaveResults(*this, *endScreen, levelUnlocked);
}

Task<> GameModeFreestyle::Close(GameModeMachine& machine, std::shared_ptr<GameModeBase> next) {
    if (endScreen) endScreen->Finish();
    co_await GameModeArena::Close(machine, std::move(next));
    ReportScore("TOTAL_FREESTYLE", int64_t(Database::GetTotalFreestylePoints()));
}

}  // namespace game
