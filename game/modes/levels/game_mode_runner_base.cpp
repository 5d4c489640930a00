#include "game/modes/levels/game_mode_runner_base.h"

#include <algorithm>
#include <tuple>

#include "engine/physics/body.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/modes/levels/game_mode_community_league.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/replay/session/replay_session.h"
#include "game/run/player_truck.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/leagues/level_end_league_ui.h"
#include "game/screens/levels/results/level_end_game_mode_controller.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/prizes.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr float kAbyss = -60;  // metres: a truck down there has fallen off the level

static void SetOffFireworks(const char* waitingFor) { TaggedEvents::Invoke("FireworkTrigger", waitingFor); }

std::vector<GameModeRunnerBase*> GameModeRunnerBase::All() {
    const auto found = Find::All<GameModeRunnerBase>();
    std::vector<GameModeRunnerBase*> runners(found.begin(), found.end());
    std::ranges::sort(runners, {}, [](const GameModeRunnerBase* runner) { return runner->GetTransform().SiblingIndex(); });
    return runners;
}

std::vector<GameModeRunnerBase::PlayMode> GameModeRunnerBase::GetPlayModes() const {
    return {{GamemodeTag(), ModeName(), Mode().GameModeEnabled()}};
}

// ---- Before the start

void GameModeRunnerBase::Initialize(std::shared_ptr<PublishedLevel> level, Parameters given) {
    Stop();
    publishedLevel_ = std::move(level);
    parameters_ = std::move(given);
    Mode().ShowOnlyItsObjects();
    OnInitialize();
    DynamicPropResetter::InvokeResetAll(false);
    playing_ = true;
    Begin(true);
}

static Task<> FlyOver(Ref<GameModeData> mode) {
    struct Flight {
        Ref<CameraFlight> camera;
        ~Flight() {
            if (camera) DestroyNow(&camera->GetObject());
        }
    };
    const Promise<> arrived;
    const Flight flight{mode->PlayStartingCameras([arrived] { arrived.TrySet(); })};
    if (flight.camera) co_await arrived;
}

RunPlace GameModeRunnerBase::PlaceToRun(bool showLevel) const {
    Mode().ValidateCameraPositions();
    RunPlace place{.start = RunPlace::Pose::On(StartPlace()), .opponents = OpponentPlaces(), .published = publishedLevel_};
    for (const CameraProperties& camera : Mode().TVCameraPositions()) place.tvCameras.push_back(camera.position);
    if (showLevel) place.flight = [mode = Ref(&Mode())] { return FlyOver(mode); };
    return place;
}

void GameModeRunnerBase::Begin(bool showLevel) {
    RunRules rules = Rules();
    if (IsTestDrive()) rules.replay.clear();
    run_.emplace(*this, rules, PlaceToRun(showLevel && rules.start != RunRules::Start::AtOnce));
    run_->Begin();
}

// ---- The run

void GameModeRunnerBase::OnGo(Run& run) {
    DynamicPropResetter::InvokeResetAll(true);
    if (!IsMatchHost()) StartMods();
    SetOffFireworks("FreestyleStart");
    SetOffFireworks("Timer");
    OfferPhotos(run);
}

void GameModeRunnerBase::StartMods() {
    const auto* const scripts = Find::First<ScriptedModeData>(Inactive::Include);
    if (scripts && !GetPlayModes().empty())  // a runner without play modes only records a line
        ModSystem::StartBuiltInMods(*this, scripts->ModsFor(GamemodeTag()));
}

// Takes over what the author has saved during a test drive.
bool GameModeRunnerBase::TakeEdits() {
    const auto* const scripts = IsTestDrive() ? Find::First<ScriptedModeData>(Inactive::Include) : nullptr;
    ModSystem* const mods = scripts ? ModSystem::InstanceOrNull() : nullptr;
    if (!mods || !mods->ApplySaves(scripts->Entries())) return false;
    if (IsMatchHost()) {
        // before the new script starts, the old one must hear that the mode ends
        if (run_->Running()) ModSystem::RaiseModeEnd();
        return Restart(), true;
    }
    StartMods();
    return false;
}

void GameModeRunnerBase::OnUpdate() {
    if (!run_ || TakeEdits()) return;
    if (run_->Running() && run_->Truck().GetTransform().Position().y < kAbyss)
        run_->Truck().Respawn(StartPlace().Position(), Heading(StartPlace()), false);
    run_->Update();
}

bool GameModeRunnerBase::IsLeague() const { return dynamic_cast<const GameModeCommunityLeague::Facts*>(parameters_.get()); }

// A drive without rules has no result, nor has a run that has not begun.
bool GameModeRunnerBase::HasResult(const Run& run) const {
    return &run == CurrentRun() && run.Running() && run.Rules().start != RunRules::Start::AtOnce && !IsTestDrive() &&
           (HasScored() || !IsLeague());
}

void GameModeRunnerBase::OnMenu(Run& run, PauseMenuAction action) {
    if (action == PauseMenuAction::Resume) return;
    const bool hasResult = HasResult(run);
    if (action == PauseMenuAction::EndRun && hasResult) {
        endedByPlayer_ = true;
        return GiveUp(run);
    }
    if (hasResult) SettleUnseen(run);
    ReplaySession::FinishRun();  // the only end that a free drive has
    if (action == PauseMenuAction::Restart) return Restart();
    Leave(action == PauseMenuAction::EndRun ? CloseMode::EndRun : CloseMode::MainMenu);
}

// Points are stored, but the time to make more of them is lost. END RUN is for that.
PauseLoss GameModeRunnerBase::WouldLose(Run& run, PauseMenuAction action) {
    if (action == PauseMenuAction::EndRun || !HasResult(run) || PointsSoFar(run) < 1) return {};
    return {.question = {"run_leave_early", "End this run? What you have reached so far counts."}};
}

// Counts what the player has reached in a run, even if they leave or begin anew without seeing the results. Runs of leagues are
// sent from the main menu.
void GameModeRunnerBase::SettleUnseen(Run& run) {
    ReplaySession::FinishRun();
    Result result = Judge(run, End::GivenUp);
    if (result.score.value_or(0) < 1) return;
    result.bestCombo = run.Truck().trickController->bestComboScore;
    if (result.seconds == 0) result.seconds = run.Seconds();
    std::ignore = Settle(result);
}

// ---- Its end

void GameModeRunnerBase::OnOver(Run& run, End how) {
    SetOffFireworks("FreestyleEnd");
    Result result = Judge(run, how);
    if (std::exchange(endedByPlayer_, false)) {  // the player ended the run, and the score up to now counts
        // A run without points isn't sent to the league
        if (IsLeague() && result.score.value_or(0) < 1) return Leave(CloseMode::EndRun);
        result.title = {"run_ended", "RUN ENDED"};
        ReplaySession::FinishRun();
    }
    result.bestCombo = run.Truck().trickController->bestComboScore;
    result.seconds = run.Seconds();
    HideDisplays();
    const std::function<void()> show = Settle(result);
    IsTestDrive() ? show() : OpenPhotoScreen(show, {});
}

// Hidden before any photo is taken, since a photo shows again only what it has hidden itself.
void GameModeRunnerBase::HideDisplays() const {
    Menu::ToggleOff();
    ModSystem::isOver = !IsTestDrive();  // in a test drive, the author may have an error to read
}

std::function<void()> GameModeRunnerBase::Settle(const Result& result) {
    if (publishedLevel_ && !publishedLevel_->Id().empty()) return SettleRanked(result);
    return [this, result] { ShowPlainResult(result); };
}

void GameModeRunnerBase::ShowPlainResult(const Result& result) {
    const Ref self = this;
    const LanguageKey leave =
        IsTestDrive() ? LanguageKey("run_back_to_editor", "Back to the editor") : LanguageKey("run_done", "Done");
    Popup popup{.title = result.title, .message = result.message, .backButton = 0};
    popup.buttons.push_back({.label = leave, .pressed = [self] { self->Leave(CloseMode::EndRun); }});
    popup.buttons.push_back({.label = {"run_again", "Again"}, .pressed = [self] { self->Restart(); }, .primary = true});
    if (PopupDialog* shown = PopupDialog::Show(std::move(popup))) result_ = &shown->GetObject();
}

std::function<void()> GameModeRunnerBase::SettleRanked(const Result& result) {
    LevelRun ranked{.level = publishedLevel_,
                    .gamemodeTag = GamemodeTag(),
                    .newScore = result.score,
                    .truckoid = ProfileTruck().oid,
                    .horsepower = Database::FindTruckHorsePower(ProfileTruck()),
                    .bestCombo = result.bestCombo,
                    .rewards = Prizes::ForPlayersLevel(result.seconds),
                    .title = result.title,
                    .details = result.message,
                    .objectives = result.objectives,
                    .recording = ReplaySession::LastRecording()};
    const Ref self = this;
    const auto leave = [self] { self->Leave(CloseMode::EndRun); };
    const auto again = [self] { self->Restart(); };
    if (const auto* league = dynamic_cast<const GameModeCommunityLeague::Facts*>(parameters_.get()))
        return [=, this, run = league->run, kept = LevelEndLeagueUI::Keep(ranked, *league->run)] {
            result_ = &LevelEndLeagueUI::Show(ranked, run, leave, again, kept).GetObject();
        };
    return [=, this, settled = LevelEndGameModeController::Settle(std::move(ranked))] {
        result_ = &LevelEndGameModeController::Show(settled, leave, again).GetObject();
    };
}

void GameModeRunnerBase::Leave(CloseMode how) {
    ReplaySession::FinishRun();
    onEndGamemode.Raise(how);
}

void GameModeRunnerBase::Restart() {
    Stop();
    onRestartGamemode.Raise();
    playing_ = true;
    restarting_ = BeginAgain();
}

Task<> GameModeRunnerBase::BeginAgain() {
    co_await NextFrame();  // the old truck and its displays exist until the frame ends
    Begin(false);
}

void GameModeRunnerBase::Stop() {
    restarting_.Stop();
    if (!std::exchange(playing_, false)) return;
    OnTearDown();
    ModSystem::EndModeSession();
    PostRunScreen::Dismiss();
    Destroy(result_.Get());
    run_.reset();
}

void GameModeRunnerBase::Describe(Type<GameModeRunnerBase>& t) {
    t.Name("KRB.RuntimeEditor.GameModeRunnerBase").Base<Behaviour>();
}

}  // namespace game
