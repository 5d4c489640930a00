#include "game/run/run.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/trucks.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/traction_aids.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_marks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/clock_texts.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/replay/session/replay_session.h"
#include "game/run/player_truck.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr const char* kDisplays = "Run";

RunPlace::Pose RunPlace::Pose::On(const Transform& place) { return {place.Position(), Heading(place)}; }

double IRunMode::Now() const { return Time::Now(); }

// ---- Creating the trucks and the replay

Run::Run(IRunMode& mode, RunRules rules, RunPlace place, TruckRoot* truck)
    : mode_(mode), rules_(std::move(rules)), place_(std::move(place)), truck_(truck), ownsTruck_(!truck) {}

Run::~Run() {
    if (phase_ == Phase::Idle) return;
    // removes the last recording, except in a match, which is recorded as a whole
    if (!rules_.replay.empty()) ReplaySession::Discard();
    flight_.Stop();
    GameModeData::ToggleSkipPreview(false);
    timeUp_.End();
    pauseTapped_.End();
    UIPause::RemoveDelegate();
    if (UIPause::IsPaused())
        UIPause::SetPaused(false);  // in a match, the next run may begin while its player is in the menu
    if (GameModeMachine::IsPaused()) GameModeMachine::Pause(false);
    if (truck_) truck_->hold->KeepOnSpot(false);
    if (driver_ && truck_) {
        driver_->DeInitialise(*truck_);
        truck_->AddController(std::make_shared<InputPullUp>());
    }
    for (const auto& opponent : opponents_) Generator::Trucks::Remove(opponent.Get(), false);
    if (ownsTruck_ && truck_) {
        truck_->marks->ClearSkidmarks();
        Generator::Trucks::Remove(truck_.Get(), rules_.keepsDents);
    }
    Generator::Cameras::ClearAll();
    Generator::UI::ClearAllFromType(kDisplays);
}

void Run::Begin() {
    UIPause::MakeWayForRun();
    TruckEngine::SetVolume(TruckEngine::kDriving);  // the last result has turned the engine down
    if (phase_ == Phase::Idle) {
        CreateControls();
        if (truck_) PlaceTruck(*truck_);
        else
            Generator::Trucks::Create(
                "player", ProfileTruck(), place_.start.position, place_.start.rotation,
                {.callBack = [this](TruckRoot& truck, int) { PlaceTruck(truck); }, .loadDamage = rules_.keepsDents});
        PlaceOpponents();
        mode_.OnReady(*this);
    }
    Fly();
}

void Run::CreateControls() {
    auto& controls = CreateDisplay<UIButtonDrive>("ui_button_drive");
    controls.SetVisibility(false);
    MakeDisplay("ui_pause");
    ListenToMenu();
    UIPause::ShowEndRun(true);
    pauseTapped_ = controls.Hud().pauseTapped.Add([] { UIPause::SetPaused(true); });
    if (rules_.counts != RunRules::Counts::Tricks) return;
    tricks_ = &CreateDisplay<UITrick>("ui_trick");
    tricks_->SetVisibility(false);
    if (rules_.seconds > 0) ShowClock(*tricks_->timer);
}

void Run::ListenToMenu() {
    UIPause::SetDelegate([this](PauseMenuAction action) { mode_.OnMenu(*this, action); },
                         [this](PauseMenuAction action) { return mode_.WouldLose(*this, action); });
}

void Run::OfferMenu() {
    ListenToMenu();
    UIPause::TellRunIsOver();
}

SceneObject& Run::MakeDisplay(const char* name) { return Generator::UI::CreateImmediate(name, kDisplays, name); }

void Run::PlaceTruck(TruckRoot& truck) {
    truck_ = &truck;
    const TvCameras cameras = place_.arenaCameras ? TvCameras(place_.arenaCameras) : TvCameras(place_.tvCameras);
    SetUpPlayerTruck(truck, place_.start.position, place_.start.rotation, cameras, place_.level);
    truck.trickController->overTimeAllowed = rules_.overtime;
}

void Run::PlaceOpponents() {
    if (place_.opponents.empty()) return;
    view_.emplace();
    auto others = Database::Trucks(int(place_.opponents.size()), false, &ProfileTruck());
    for (const auto& [start, given] : place_.opponents) {
        if (!given && others.empty()) continue;  // the game has no more trucks
        const TruckAsset& asset = given ? *given : *others.back();
        if (!given) others.pop_back();
        TruckRoot& truck = Generator::Trucks::Create("competitor", asset, start.position, start.rotation,
                                                     {.id = int(opponents_.size()) + 1});
        truck.Initialise(false, place_.level, rules_.power, rules_.bestParts);
        truck.MoveToGround(start.position, start.rotation);
        truck.SettleOnSprings();
        opponents_.push_back(&truck);
    }
}

void Run::ShowClock(UITimerCountDown& clock) {
    clock_ = &clock;
    clock.TimerText()->Set(TimeHelperS::MMSS(float(rules_.seconds)));
    timeUp_ = clock.timerEvent.Add([this](UITimerEventEnum event) {
        if (event == UITimerEventEnum::Stopped) End(IRunMode::End::TimeUp);
    });
}

TruckRoot& Run::Truck() const { return *truck_; }
UITrick* Run::Tricks() const { return tricks_.Get(); }

void Run::ShowDisplays(bool shown) {
    UIButtonDrive::SetVisible(shown);
    if (tricks_) tricks_->SetVisibility(shown);
    if (lights_ && !shown) lights_->Stop();
}

// ---- Before the start

static Task<> After(Task<> flight, std::function<void()> then) {
    co_await std::move(flight);
    then();
}

void Run::Fly() {
    phase_ = Phase::Showing;
    truck_->hold->KeepOnSpot(true);  // else the truck would roll off, since some arenas start on a slope
    if (!place_.flight) return CountDown();
    if (driver_) driver_->allowInput = false;
    ShowDisplays(false);
    GameModeData::CreateSkipPreview([this] {
        SoundManager::Play("TAP");
        flight_.Stop();
        CountDown();
    });
    flight_ = After(place_.flight(), [this] { CountDown(); });
}

void Run::CountDown() {
    phase_ = Phase::Countdown;
    GameModeData::ToggleSkipPreview(false);
    ShowDisplays(true);
    if (tricks_ && !clock_) tricks_->timer->SetVisibility(false);
    driver_ = HandOverToPlayer(*truck_, this);
    if (rules_.start == RunRules::Start::Lights) {
        if (lights_) Destroy(&lights_->GetObject());  // left from the start before a repair
        lights_ = &CreateDisplay<UILightSimple>("ui_lights");
        lights_->PlaceOverLeftButtons();
        lights_->AddLightChangedDelegate([this](UILightSimple::Lights now) {
            if (now == UILightSimple::Lights::Go) Go();
        });
        lights_->Show(0, rules_.lightsAfter);
    }
    mode_.OnCountdown(*this);
    if (rules_.start == RunRules::Start::AtOnce) Go();
}

void Run::GoAt(double time) { goAt_ = time; }

// ---- The run

void Run::Update() {
    if (phase_ == Phase::Countdown && goAt_ && mode_.Now() >= *goAt_) Go();
    if (phase_ == Phase::Running && !clock_ && rules_.seconds > 0 && Seconds() >= rules_.seconds) End(IRunMode::End::TimeUp);
    if (phase_ == Phase::Running) mode_.OnRun(*this);
}

void Run::Go() {
    phase_ = Phase::Running;
    wentAt_ = goAt_.value_or(mode_.Now());
    truck_->hold->KeepOnSpot(false);
    driver_->allowInput = !held_;
    if (lights_) lights_->Hide(UILightSimple::kStayGreen, 1.5f);
    if (tricks_) tricks_->Initialise(*truck_);
    if (clock_) clock_->StartTimer(rules_.seconds, false);
    if (const int late = int(mode_.Now() - wentAt_); clock_ && late > 0) clock_->Subtract(late);
    if (!rules_.replay.empty())
        ReplaySession::BeginRun(rules_.replay, rules_.counts == RunRules::Counts::Time, place_.published);
    mode_.OnGo(*this);
}

double Run::Seconds() const {
    return phase_ < Phase::Running ? 0 : (phase_ == Phase::Over ? endedAt_ : mode_.Now()) - wentAt_;
}

void Run::Hold(bool held, bool pullsUp) {
    held_ = held;
    if (driver_) driver_->allowInput = Running() && !held, driver_->pullsUp = held && pullsUp;
}

void Run::Respawn() {
    if (!truck_ || held_ || phase_ > Phase::Running) return;
    if (const auto place = mode_.RespawnPlace(*this)) truck_->Respawn(place->position, place->rotation, false);
    else truck_->Respawn(true);
    mode_.OnRespawned(*this);
}

void Run::OnTruckWillReload(TruckRoot& old) {
    hadTractionControl_ = old.aids->GetTractionControl();
    score_ = std::make_shared<TrickMachine>(old, 0.1f);  // the old truck takes its own score with it
    score_->CarryRunFrom(*old.trickController);
}

void Run::OnTruckReloaded(TruckRoot& fresh) {
    PlaceTruck(fresh);
    if (const auto before = std::exchange(score_, {})) fresh.trickController->CarryRunFrom(*before);
    driver_ = HandOverToPlayer(fresh, this);
    driver_->allowInput = Running() && !held_;
    driver_->SetDefaultTCSState(hadTractionControl_);
    if (tricks_) {
        tricks_->Initialise(fresh);
        tricks_->ForceUpdate();
    }
    ReplaySession::ReplacePlayersTruck(fresh);
    mode_.OnNewTruck(*this);
}

// ---- The end of the run

void Run::End(IRunMode::End how) {
    if (phase_ == Phase::Over) return;
    endedAt_ = Running() ? mode_.Now() : wentAt_;
    phase_ = Phase::Over;
    flight_.Stop();  // the camera may still be flying: players can give up before the start
    truck_->hold->KeepOnSpot(false);
    GameModeData::ToggleSkipPreview(false);
    timeUp_.End();
    if (clock_) clock_->PauseTimer();
    if (lights_) lights_->Stop();
    if (rules_.counts == RunRules::Counts::Tricks) {
        TrickMachine& tricks = *truck_->trickController;
        how == IRunMode::End::GivenUp ? tricks.CancelTrick() : tricks.StickTrick();
        tricks.StopOvertime();
        tricks.Disable();
    }
    if (driver_) driver_->DeInitialise(*truck_);
    truck_->AddController(std::make_shared<InputPullUp>());
    UIButtonDrive::SetVisible(false);
    UIPause::RemoveDelegate();
    if (how != IRunMode::End::GivenUp && !rules_.replay.empty()) ReplaySession::FinishRun();
    TruckEngine::SetVolume(TruckEngine::kBehindResults);
    mode_.OnOver(*this, how);
}

}  // namespace game
