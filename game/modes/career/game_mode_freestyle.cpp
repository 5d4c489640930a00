#include "game/modes/career/game_mode_freestyle.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/achievements.h"
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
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
#include "game/shell/sound_manager.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr int kOpponents = 11;

GameModeFreestyle::GameModeFreestyle(int level, bool allowUnlocking, bool firstEvent)
    : GameModeArena("GameModeFreestyle", level),
      competitors_(Database::Trucks(kOpponents, true, &player_)),
      allowUnlocking_(allowUnlocking),
      firstEvent_(firstEvent) {
    Database::SetDifficulties(competitors_);
    ChampionshipInfo::current = nullptr;
}

GameModeFreestyle::GameModeFreestyle(int level, ChampionshipResults run, bool allowUnlocking)
    : GameModeArena("GameModeFreestyle", level),
      championshipResults_(std::move(run)),
      competitors_(Database::FindChampionshipTrucks(championshipResults_->oid)),
      allowUnlocking_(allowUnlocking) {}

MechanicalFailureScope GameModeFreestyle::FailureScope() const {
    return championshipResults_ ? MechanicalFailureScope::Championship : MechanicalFailureScope::SinglePlayer;
}

std::shared_ptr<GameModeBase> GameModeFreestyle::Restarted() const {
    if (championshipResults_) return std::make_shared<GameModeFreestyle>(levelAsset_.oid, *championshipResults_, true);
    return std::make_shared<GameModeFreestyle>(levelAsset_.oid, true, false);
}

// ---- The run

void GameModeFreestyle::OnLevel(Level& level) {
    std::vector<TruckAsset*> others = competitors_;
    std::erase(others, &player_);
    level.ShowLineup(others);

    endScreen_ = Generator::UI::CreateImmediate("ui_end_screen", typeName, "ui_end_screen").Get<UIEndScreen>();
    endScreen_->SetVisibility(false);
    endScreen_->screenButton->input = [this](const ui::sprite::Input& pointer) {
        if (pointer.gesture == ui::sprite::Gesture::Tap) Continue();
    };
}

void GameModeFreestyle::OnCountdown(Run& run) {
    run.Driver()->SetDefaultTCSState(false);
    UIButtonDrive::Instance()->Hud().SetVisible(DriveControl::Respawn, false);
}

void GameModeFreestyle::OnGo(Run& run) {
    GameModeArena::OnGo(run);
    Delay(0.5f, [] {
        if (auto* controls = UIButtonDrive::Instance()) controls->Hud().SetVisible(DriveControl::Respawn, true);
    });
    if (championshipResults_) ReplaySession::SetChampionship(&*championshipResults_);
}

// ---- Its end

PauseLoss GameModeFreestyle::WouldLose(Run& run, PauseMenuAction action) {
    if (run.CurrentPhase() == Run::Phase::Over) return {};
    const TrickMachine& tricks = *run.Truck().trickController;
    const int64_t points = run.Running() ? int64_t(tricks.total) + int64_t(tricks.score) * tricks.multiplier : 0;
    if (action == PauseMenuAction::EndRun && championshipResults_)
        return {
            .question = {"freestyle_end_event", "End the run now? You come last in this event, and can't drive it again."}};
    if (points == 0) return {};
    return {.question = LanguageKey("freestyle_lose_run",
                                    "You lose the {0} points of this run and its replay. Both are kept when the time is up.")
                            .With(FormatNumber(points, "N0"))};
}

void GameModeFreestyle::OnOver(Run& run, End how) {
    const bool forfeit = how == End::GivenUp;
    FreestyleRanking ranking = Settle(run, forfeit);
    run.OfferMenu();
    // the run counts already, and a restart would take the place of the next event
    if (championshipResults_) UIPause::HideRestart();
    if (forfeit) return ShowResults(ranking);
    run.Tricks()->timer->SetVisibility(false);
    run.Tricks()->EndScore();
    OpenPhotoScreen([this, ranking = std::move(ranking)] { ShowResults(ranking); }, {run.Tricks()});
}

// Saves everything before anything is shown, since the player may close the game at the photo.
FreestyleRanking GameModeFreestyle::Settle(Run& run, bool forfeit) {
    TruckRoot& truck = run.Truck();
    truck.SaveDamage();
    const FreestyleResults event(championshipResults_ ? championshipResults_->championship : 0, levelAsset_.oid);
    FreestyleRanking ranking =
        RankFreestyle(levelAsset_, competitors_, player_, forfeit ? 0 : truck.trickController->total, event);
    if (!forfeit) ReplaySession::SetResult(ranking.player.position, int(ranking.results.size()), 0, false);
    const Winnings winnings{
        Prizes::ForEvent(levelAsset_, ranking.player.position),
        Prizes::FreestyleSponsor(levelAsset_, ranking.player.points, truck.trickController->stuckTricks)};
    Database::SaveTogether([&] {
        Pay(winnings, *endScreen_, "freestyle");
        Record(ranking);
    });
    return ranking;
}

void GameModeFreestyle::ShowResults(const FreestyleRanking& ranking) {
    results_ = Results::Shown;
    run->Tricks()->SetVisibility(false);
    endScreen_->SetVisibility(true);
    endScreen_->ShowWinnings(run->Truck().damageController->Total());
    endScreen_->OnCheckRacePosition(ranking.player.position);
    std::vector<ResultsRow> rows;
    for (const FreestyleResult& result : ranking.results)
        rows.push_back({result.truck, result.isPlayer, FormatNumber(result.points, "N0"),
                        Prizes::ForEvent(levelAsset_, result.position).Cash()});
    FillResultsTable(*endScreen_->positions, rows);
}

void GameModeFreestyle::Record(const FreestyleRanking& ranking) {
    Database::SetFreestyleScore(ranking.player);
    if (ranking.player.position == 1 && allowUnlocking_)
        levelUnlocked_ = UnlockPrizeLevel(levelAsset_, championshipResults_.has_value());
    if (ranking.player.position == 1) CheckAchievementsOnFinish(run->Truck().damageController->Total());
    if (ranking.player.points > 1'000'000) Database::ReportAchievement("ONEMILLION");
    ReportScore("FREESTYLE_" + std::to_string(levelAsset_.oid), ranking.player.points);
    if (championshipResults_) {
        std::vector<int> positions;
        for (const FreestyleResult& result : ranking.results) positions.push_back(result.truck);
        Database::AddChampionshipResults(*championshipResults_, positions);
        ReplaySession::SetChampionship(&*championshipResults_);
    }
    if (ranking.player.position <= 3 && !firstEvent_) CountUp("TOP_3_WINS");
}

void GameModeFreestyle::ManualUpdate(GameModeMachine& machine) {
    GameModeArena::ManualUpdate(machine);
    // Only if the results were there a frame ago: the press that closed the pause menu or the photo screen doesn't count.
    const bool shown = results_ == Results::Shown && !UIPause::IsPaused();
    if (std::exchange(resultsBefore_, shown) && PlayerActions::select.IsDown()) Continue();
}

void GameModeFreestyle::Continue() {
    if (results_ != Results::Shown) return;
    results_ = Results::Left;
    SoundManager::Play("TAP");
    LeaveResults(*this, *endScreen_, levelUnlocked_);
}

Task<> GameModeFreestyle::Close(GameModeMachine& machine, std::shared_ptr<GameModeBase> next) {
    if (endScreen_) endScreen_->Finish();
    co_await GameModeArena::Close(machine, std::move(next));
    ReportScore("TOTAL_FREESTYLE", int64_t(Database::GetTotalFreestylePoints()));
}

}  // namespace game
