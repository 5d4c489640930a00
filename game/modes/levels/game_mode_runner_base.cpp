#include "game/modes/levels/game_mode_runner_base.h"

#include <algorithm>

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
#include "game/driving/vehicle/car_controller.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/inspector/entity_sections.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/modes/career/career_event.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/run/player_truck.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/levels/results/level_end_game_mode_controller.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr const char* kDisplays = "GameModeRunner";
static constexpr float kAbyss = -60;  // metres: a truck down there has fallen off the level
// A published level pays for time, not for points: those are as easy as its builder likes.
static constexpr int kCashPerSecond = 4, kPaidSeconds = 120;

void InputPullUp::Press(CarController& truck, Pedals& ofTruck) {
    const float speed = Dot(truck.chassis->Velocity(), truck.chassis->GetTransform().Forward());
    ofTruck = {.braking = speed > 2 ? 1.f : 0.f,  // slower, it would reverse
               .ClutchDisengaged = true};         // braking leaves it in reverse gear, where it would creep back
}

namespace {

void SetOffFireworks(const char* waitingFor) {
    VYRGames::TaggedEventSystem::TaggedEvents::Invoke("FireworkTrigger", waitingFor);
}

}  // namespace

std::vector<GameModeRunnerBase*> GameModeRunnerBase::All() {
    const auto found = Find::All<GameModeRunnerBase>();
    std::vector<GameModeRunnerBase*> runners(found.begin(), found.end());
    std::ranges::sort(runners, {}, [](const GameModeRunnerBase* runner) { return runner->GetTransform().SiblingIndex(); });
    return runners;
}

std::vector<GameModeRunnerBase::PlayMode> GameModeRunnerBase::GetPlayModes() const {
    return {{GamemodeTag(), ModeName(), Mode().GameModeEnabled()}};
}

std::string GameModeRunnerBase::RecordedMode() const {
    std::string name = GamemodeTag();
    for (char& letter : std::span(name).subspan(1)) letter = char(std::tolower(letter));
    return name;
}

// ---- Before the start

void GameModeRunnerBase::Initialize(std::shared_ptr<PublishedLevel> level, Parameters given) {
    Stop();
    publishedLevel = std::move(level);
    parameters = std::move(given);
    HideOtherModes();
    OnInitialize();
    DynamicPropResetter::InvokeResetAll(false);
    SetUp(HasCeremony());
}

void GameModeRunnerBase::HideOtherModes() const {
    // Groups say in which of four modes they are there. Other modes have them all.
    using enum GamemodeLayer;
    for (const auto& [tag, layer] :
         {std::pair("FREESTYLE", Freestyle), {"FREEROAM", Freeroam}, {"DRAGRACE", Drag}, {"FLOORISLAVA", FloorIsLava}})
        if (GamemodeTag() == tag)
            for (auto* group : Find::All<GroupInspectorControl>())
                if ((group->Layers() & layer) == None) group->GetObject().SetActive(false);

    for (GameModeData* mode : Find::All<GameModeData>()) {
        mode->ShowSpawnGroup(mode == &Mode());
        mode->ShowExclusiveProps(mode == &Mode());
    }
}

void GameModeRunnerBase::SetUp(bool showLevel) {
    phase_ = Phase::Showing;
    Mode().ValidateCameraPositions();
    pauseTapped_ = CreateDriveControls();
    UIPause::SetDelegate([this](PauseMenuAction action) { OnPauseMenu(action); });
    UIPause::ShowEndRun(true);
    SetUpTruck(Generator::Trucks::Create("player", ProfileTruck(), StartPlace().Position(), Heading(StartPlace())));
    OnSetUp();
    if (showLevel) flight_ = Mode().PlayStartingCameras([this] { CountDown(); });
    if (!flight_) return CountDown();
    GameModeData::CreateSkipPreview([flight = flight_] {
        if (flight) flight->Complete();
    });
}

void GameModeRunnerBase::SetUpTruck(CarController& fresh) {
    truck = &fresh;
    std::vector<Vec3> tvCameras;
    for (const CameraProperties& camera : Mode().TVCameraPositions()) tvCameras.push_back(camera.position);
    SetUpPlayerTruck(fresh, StartPlace(), tvCameras);
}

std::vector<Ref<CarController>> GameModeRunnerBase::CreateOpponents(const std::vector<const Transform*>& places,
                                                                    float power) {
    std::vector<Ref<CarController>> made;
    for (const TruckAsset* asset : Database::Trucks(int(places.size()), false, &ProfileTruck())) {
        if (made.size() == places.size()) break;
        const Transform& start = *places[made.size()];
        CarController& opponent =
            Generator::Trucks::Create("competitor", *asset, start.Position(), Heading(start), {.id = int(made.size()) + 1});
        opponent.Initialise(false, nullptr, power);
        opponent.MoveToGround(start.Position(), Heading(start));
        opponent.SettleOnSprings();
        made.push_back(&opponent);
    }
    return made;
}

SceneObject& GameModeRunnerBase::CreateDisplayObject(const char* name) {
    return Generator::UI::CreateImmediate(name, kDisplays, name);
}

UITrick& GameModeRunnerBase::CreateTrickDisplay() {
    tricks_ = &CreateDisplay<UITrick>("ui_trick");
    tricks_->SetVisibility(false);
    return *tricks_;
}

void GameModeRunnerBase::PrepareClock(UITimerCountDown& clock, int seconds, std::function<void()> timeUp) {
    clock_ = &clock;
    seconds_ = seconds;
    clock.TimerText()->Set(TimeHelperS::MMSS(float(seconds)));
    timeUp_ = clock.timerEvent.Add([timeUp = std::move(timeUp)](UITimerEventEnum event) {
        if (event == UITimerEventEnum::Stopped) timeUp();
    });
}

void GameModeRunnerBase::CountDown() {
    phase_ = Phase::Countdown;
    flight_ = nullptr;
    GameModeData::ToggleSkipPreview(false);
    UIButtonDrive::SetVisible(true);
    if (tricks_) tricks_->SetVisibility(true);
    driver = HandOverToPlayer(*truck, this);
    if (!HasStartLights()) return Go();

    lights_ = &CreateDisplay<UILightSimple>("ui_lights");
    lights_->PlaceOverLeftButtons();
    lights_->AddLightChangedDelegate([this](UILightSimple::Lights now) {
        if (now == UILightSimple::Lights::Go) Go();
    });
    lights_->Show(0.25f, 0.5f);
}

// ---- The run

void GameModeRunnerBase::Go() {
    phase_ = Phase::Running;
    wentAt_ = Time::Now();
    DynamicPropResetter::InvokeResetAll(true);
    driver->AllowInput = true;
    if (lights_) lights_->Hide(0.5f, 1.5f);
    if (tricks_) tricks_->Initialise(*truck);
    if (clock_) clock_->StartTimer(seconds_, false);
    OnGo();
    if (!IsMatchHost()) StartMods();
    SetOffFireworks("FreestyleStart");
    SetOffFireworks("Timer");
    if (IsTestDrive()) return;
    ReplaySession::BeginRun(RecordedMode(), IsRace(), publishedLevel);
    OnRecording();
}

void GameModeRunnerBase::StartMods() {
    const auto* const scripts = Find::First<ScriptedModeData>(Inactive::Include);
    if (scripts && !GetPlayModes().empty())  // not while a line is recorded
        KRB::Scripting::ModSystem::StartBuiltInMods(*this, scripts->ModsFor(GamemodeTag()));
}

void GameModeRunnerBase::OnUpdate() {
    if (phase_ != Phase::Running || !truck) return;
    if (truck->GetTransform().Position().y < kAbyss) truck->Respawn(StartPlace().Position(), Heading(StartPlace()), false);
    OnRun();
}

void GameModeRunnerBase::Respawn() {
    if (truck) truck->Respawn(true);
}

void GameModeRunnerBase::OnTruckReloaded(CarController& fresh) {
    const TrickMachine* const score =
        truck ? truck->trickController.get() : nullptr;  // the old truck lasts until the frame ends
    SetUpTruck(fresh);
    if (score) fresh.trickController->CarryRunFrom(*score);
    driver = HandOverToPlayer(fresh, this);
    driver->AllowInput = true;
    if (tricks_) tricks_->Initialise(fresh);
}

// ---- Its end

void GameModeRunnerBase::Finish(LanguageKey title, LanguageKey message, std::optional<int> score) {
    if (std::exchange(phase_, Phase::Over) == Phase::Over) return;
    SetOffFireworks("FreestyleEnd");
    timeUp_.End();
    if (clock_) clock_->PauseTimer();
    driver->DeInitialise(*truck);
    truck->AddController(std::make_shared<InputPullUp>());
    UIButtonDrive::SetVisible(false);
    UIPause::RemoveDelegate();
    ReplaySession::FinishRun();
    if (publishedLevel && !publishedLevel->Id().empty()) ShowRankedResult(std::move(title), std::move(message), score);
    else ShowResult(std::move(title), std::move(message));
}

void GameModeRunnerBase::ShowResult(LanguageKey title, LanguageKey message) {
    const Ref self = this;
    const LanguageKey leave =
        IsTestDrive() ? LanguageKey("run_back_to_editor", "Back to the editor") : LanguageKey("run_done", "Done");
    Popup result{.title = title, .message = message, .backButton = 0};
    result.buttons.push_back({.label = leave, .pressed = [self] { self->Leave(CloseMode::EndRun); }});
    if (ReplaySession::CanWatch())
        result.buttons.push_back(
            {.label = {"WATCH", "WATCH"}, .pressed = [=] { self->watching_ = self->Watch(title, message); }});
    result.buttons.push_back({.label = {"run_again", "Again"}, .pressed = [self] { self->Restart(); }, .primary = true});
    result_ = &PopupDialog::Show(std::move(result)).GetObject();
}

Task<> GameModeRunnerBase::Watch(LanguageKey title, LanguageKey message) {
    ReplayViewer::Play();
    co_await Until([] { return !Find::First<ReplayViewer>(); });
    ShowResult(std::move(title), std::move(message));
}

void GameModeRunnerBase::ShowRankedResult(LanguageKey title, LanguageKey message, std::optional<int> score) {
    LevelRun run{.level = publishedLevel,
                 .gamemodeTag = GamemodeTag(),
                 .newScore = score,
                 .truckoid = ProfileTruck().OID,
                 .horsepower = Database::FindTruckHorsePower(ProfileTruck()),
                 .bestCombo = truck->trickController->BestComboScore,
                 .rewards = kCashPerSecond * std::min(int(Time::Now() - wentAt_), kPaidSeconds),
                 .title = std::move(title),
                 .details = std::move(message)};
    const Ref self = this;
    result_ = &LevelEndGameModeController::Show(
                   std::move(run), [self] { self->Leave(CloseMode::EndRun); }, [self] { self->Restart(); })
                   .GetObject();
}

void GameModeRunnerBase::OnPauseMenu(PauseMenuAction action) {
    if (action == PauseMenuAction::Restart) Restart();
    if (action == PauseMenuAction::EndRun) Leave(CloseMode::EndRun);
    if (action == PauseMenuAction::MainMenu) Leave(CloseMode::MainMenu);
}

void GameModeRunnerBase::Leave(CloseMode how) {
    ReplaySession::FinishRun();  // a free drive has no other end
    OnEndGamemode.Raise(how);
}

void GameModeRunnerBase::Restart() {
    Stop();
    OnRestartGamemode.Raise();
    restarting_ = SetUpAgain();
}

Task<> GameModeRunnerBase::SetUpAgain() {
    co_await NextFrame();  // the old truck and its displays last until the frame ends
    SetUp(false);
}

void GameModeRunnerBase::Stop() {
    restarting_.Stop();
    watching_.Stop();
    if (std::exchange(phase_, Phase::Idle) == Phase::Idle) return;
    ReplaySession::Discard();
    OnTearDown();
    KRB::Scripting::ModSystem::EndModeSession();
    timeUp_.End();
    pauseTapped_.End();
    if (flight_) DestroyNow(&flight_->GetObject());
    Destroy(result_.Get());
    GameModeData::ToggleSkipPreview(false);
    if (GameModeMachine::IsPaused()) GameModeMachine::Pause(false);
    UIPause::RemoveDelegate();
    if (truck) truck->ClearSkidmarks();
    Generator::Trucks::Remove(truck.Get(), false);  // its dents stay here
    Generator::Trucks::ClearAll();
    Generator::Cameras::ClearAll();
    Generator::UI::ClearAllFromType(kDisplays);
    ClearDriveControls();
    truck = nullptr, driver = nullptr, flight_ = nullptr, lights_ = nullptr, tricks_ = nullptr, clock_ = nullptr;
}

void GameModeRunnerBase::Describe(Type<GameModeRunnerBase>& t) {
    t.Name("KRB.RuntimeEditor.GameModeRunnerBase").Base<Behaviour>();
}

}  // namespace game
