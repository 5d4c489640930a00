#include "game/driving/input/touch_input.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "game/data/store/settings.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/racingline/track_progress_tracker.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/core/player_actions.h"
#include "game/shell/game_mode_base.h"

using namespace engine;

namespace game {

static constexpr float kDeadZone = 0.05f, kTiltDeadZone = 0.2f;

using Database::SystemPropertyEnum;

// ---- Life

InputiPhone::InputiPhone(InputMode steering, InputMode throttle) : steeringMode(steering), throttleMode(throttle) {
    isBase = blocked = false;
    Instance = this;
}

InputiPhone::~InputiPhone() {
    if (Instance == this) Instance = nullptr;
}

static InputMode Saved(SystemPropertyEnum setting, InputMode otherwise) {
    const auto saved = Database::GetSystemProperty(setting);
    return saved && saved->valInt >= 0 && saved->valInt <= int(InputMode::Joystick) ? InputMode(saved->valInt) : otherwise;
}

void InputiPhone::Initialise(CarController& car) {
    InputBase::Initialise(car);
    carController = &car;
    steeringMode = Saved(SystemPropertyEnum::SteeringMode, steeringMode);
    throttleMode = Saved(SystemPropertyEnum::ThrottleMode, throttleMode);
    invertRearSteer.reset();  // another save may have been loaded
    LinkUI();
    InitialiseActionButtons(car);
    SetDefaultTCSState(_defaultTCSEnabled);
}

void InputiPhone::Initialise(CarController& car, RacingLine& racingLine, float length) {
    Initialise(car);
    dragRacingLine = &racingLine;
    trackLength = length;
    tracker = std::make_unique<KRBRacingLine::TrackProgressTracker>(car.GetTransform().Position(), racingLine);
}

void InputiPhone::DeInitialise(CarController&) {
    links.clear();
    tracker.reset();
}

void InputiPhone::LinkUI() {
    UIButtonDrive* const controls = UIButtonDrive::Instance();
    if (!controls) return;
    UIButtonDrive::SetVisible(true);
    controls->truck = carController;
    UIButtonDriveHud& hud = controls->Hud();
    links.clear();
    links.push_back(hud.SteerChanged.Add([this](int value) { OnSteerChanged(value); }));
    links.push_back(hud.ThrottleChanged.Add([this](int value) { OnThrottleChanged(value); }));
    links.push_back(hud.CameraTapped.Add([this] { OnCamera(); }));
    links.push_back(hud.RespawnTapped.Add([this] { OnRespawn(); }));
    links.push_back(hud.FireTapped.Add([this] { OnFireAction(); }));
    links.push_back(hud.ExhaustTapped.Add([this] { OnExhaustAction(); }));
    links.push_back(hud.PatrolLightTapped.Add([this] { OnPatrolLightAction(); }));
}

void InputiPhone::InitialiseActionButtons(CarController& car) {
    TruckBody* const body = car.truckBody.Get();
    if (!body) return;
    if (body->onExhaustActionEnabled) body->ExhaustAction(onActionExhaust = body->ExhaustActionState.value_or(false));
    if (!UIButtonDrive::Instance()) return;

    UIButtonDriveHud& hud = UIButtonDrive::Instance()->Hud();
    const auto where = [](bool has, DriveControl button) { return has ? button : DriveControl::None; };
    hud.SetTruckActions(where(body->onTruckActionEnabled, DriveControl::Fire) |
                        where(body->onExhaustActionEnabled, DriveControl::Exhaust) |
                        where(body->onPatrolLightActionEnabled, DriveControl::PatrolLight));
    hud.SetVisible(DriveControl::Actions, true);
    hud.SetIcon(DriveControl::Fire,
                body->actionMaterial ? body->actionMaterial->Get<Texture*>(Property("_MainTex")) : nullptr);
}

// ---- Settings

void InputiPhone::SetSteeringMode(InputMode forSteering, InputMode forThrottle) {
    steeringMode = forSteering;
    throttleMode = forThrottle;
    if (carController) carController->GetSteeringValues(true);
}

void InputiPhone::SetDefaultTCSState(bool enabled) {
    _defaultTCSEnabled = enabled;
    if (!carController) return;
    carController->SetTractionControl(enabled);
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->SetTCSState(enabled);
}

bool InputiPhone::InvertRearSteer() {
    if (!invertRearSteer)
        if (const auto saved = Database::GetSystemProperty(SystemPropertyEnum::InvertRearSteer))
            invertRearSteer = saved->valBool;
    return invertRearSteer.value_or(false);
}

void InputiPhone::SetInvertRearSteer(bool invert) {
    invertRearSteer = invert;
    Database::SetSystemProperty(SystemPropertyEnum::InvertRearSteer, invert);
}

// ---- Taps

void InputiPhone::OnThrottleChanged(int value) {
    throttlePosition = value > 0;
    brakePosition = value < 0;
}

void InputiPhone::OnCamera() const {
    if (AllowInput && carController) carController->NextCamera(true, false);
}

void InputiPhone::OnRespawn() {
    if (!AllowInput || cooldown > 0) return;
    cooldown = 1;
    if (gameMode) gameMode->Respawn();
    else if (carController) carController->Respawn();
}

void InputiPhone::OnFireAction() { Toggle(onActionFire, OnFireActionEvent, &TruckBody::FireAction); }
void InputiPhone::OnPatrolLightAction() {
    Toggle(onActionPatrolLight, OnPatrolLightActionEvent, &TruckBody::PatrolLightAction);
}
void InputiPhone::OnExhaustAction() { Toggle(onActionExhaust, OnExhaustActionEvent, &TruckBody::ExhaustAction); }

void InputiPhone::Toggle(bool& state, const Event<bool>& told, void (TruckBody::*act)(bool)) {
    if (!AllowInput || cooldown > 0) return;
    cooldown = 0.75f;
    told.Raise(state = !state);
    if (TruckBody* body = carController ? carController->truckBody.Get() : nullptr) (body->*act)(state);
}

void InputiPhone::OnResetThrottleAndSteer() {
    steeringPosition = throttlePosition = brakePosition = 0;
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->Hud().ReleaseAll();
}

// ---- Driving

void InputiPhone::ManualSlowUpdate(CarController& car) {
    if (!tracker) return;
    tracker->Update(car.GetTransform().Position());
    SetProgress(tracker->currentProgress);
}

void InputiPhone::Press(CarController& car, Pedals& ofTruck) {
    throttle = steering = braking = 0;
    ReadPads(car);
    ReadActions();
    RawThrottle = throttle;
    if (!AllowInput || blocked) Freeze();
    ofTruck = *this;
}

// Taps come at the end of a step: a respawn may end this truck.
void InputiPhone::ManualFixedUpdate(CarController& car) {
    carController = &car;
    cooldown = std::max(cooldown - Time::Delta(), 0.f);
    if (PlayerActions::Respawn.IsDown() && !Has(UIButtonDriveHud::BlockedTaps(), DriveControl::Respawn)) OnRespawn();
    if (PlayerActions::ChangeCamera.IsDown() && !Has(UIButtonDriveHud::BlockedTaps(), DriveControl::Camera))
        car.NextCamera(true, false);
}

void InputiPhone::ReadPads(const CarController& car) {
    static const DriveJoystick none;
    const UIButtonDrive* const controls = UIButtonDrive::Instance();
    const DriveJoystick& left = controls ? controls->Hud().JoystickLeft : none;
    const DriveJoystick& right = controls ? controls->Hud().JoystickRight : none;
    const bool rear = controls && UIButtonDrive::RearSteerJoystickMode;
    const auto drive = [this](const DriveJoystick& stick) {
        throttle = std::max(stick.AxisY, 0.f);
        braking = std::max(-stick.AxisY, 0.f);
    };
    rearSteering = rear ? right.AxisX : 0;

    if (rear || steeringMode == InputMode::Joystick) {
        steering = std::clamp(left.AxisX * 1.1f, -1.f, 1.f);
    } else if (steeringMode == InputMode::Tap) {
        steering = float(steeringPosition);
    } else {
        const float tilt = Input::Tilt().x, beyond = MoveTowards(tilt, 0, kTiltDeadZone);
        steering = std::clamp(beyond + beyond * car.steerTime, -1.f, 1.f);
    }
    if (rear) {
        drive(left);
    } else if (throttleMode == InputMode::Joystick) {
        drive(right);
    } else if (throttleMode == InputMode::Tap) {
        throttle = float(throttlePosition);
        braking = float(brakePosition);
    }
}

void InputiPhone::ReadActions() {
    if (const float pulled = PlayerActions::DownController.Value(); pulled > 0) braking = pulled;
    if (const float pulled = PlayerActions::UpController.Value(); pulled > 0) throttle = pulled;
    if (PlayerActions::Down.IsPressed()) braking = 1;
    if (PlayerActions::Up.IsPressed()) throttle = 1;
    if (const float turned = PlayerActions::LeftRight.Value(); std::abs(turned) > kDeadZone) steering = turned;
    if (const float rear = PlayerActions::RearSteer.Value(); std::abs(rear) > kDeadZone) rearSteering = rear;
    rearSteering = std::abs(rearSteering) <= kDeadZone ? 0 : std::clamp(rearSteering, -1.f, 1.f);
    if (rearSteering != 0 && InvertRearSteer()) rearSteering = -rearSteering;
}

void InputiPhone::Freeze() {
    ClutchDisengaged = false;
    throttle = steering = rearSteering = braking = 0;
    if (!AllowInput && ThrottleOverrideUsed) throttle = ThrottleOverride;
}

}  // namespace game
