#include "game/driving/input/touch_input.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "game/data/store/settings.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/racingline/track_progress_tracker.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/traction_aids.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/core/player_actions.h"
#include "game/shell/game_mode_base.h"

using namespace engine;

namespace game {

static constexpr float kDeadZone = 0.05f, kTiltDeadZone = 0.2f;

using Database::SystemPropertyEnum;

Pedals PullUp(const TruckRoot& truck) {
    const float speed = truck.chassis ? Dot(truck.chassis->Velocity(), truck.chassis->GetTransform().Forward()) : 0;
    return {.braking = speed > 2 ? 1.f : 0.f,  // slower than that, the brake would drive it backwards
            .clutchDisengaged = true};         // braking leaves it in reverse gear, where it would creep back
}

// ---- Life

InputiPhone::InputiPhone(InputMode steering, InputMode throttle) : steeringMode(steering), throttleMode(throttle) {
    isBase = blocked = false;
    instance = this;
}

InputiPhone::~InputiPhone() {
    if (instance == this) instance = nullptr;
}

static InputMode Saved(SystemPropertyEnum setting, InputMode otherwise) {
    const auto saved = Database::GetSystemProperty(setting);
    return saved && saved->valInt >= 0 && saved->valInt <= int(InputMode::Joystick) ? InputMode(saved->valInt) : otherwise;
}

void InputiPhone::Initialise(TruckRoot& car) {
    InputBase::Initialise(car);
    carController_ = &car;
    steeringMode = Saved(SystemPropertyEnum::SteeringMode, steeringMode);
    throttleMode = Saved(SystemPropertyEnum::ThrottleMode, throttleMode);
    invertRearSteer_.reset();  // another save may have been loaded since
    LinkUI();
    InitialiseActionButtons(car);
    SetDefaultTCSState(defaultTCSEnabled_);
}

void InputiPhone::Initialise(TruckRoot& car, RacingLine& racingLine, float length) {
    Initialise(car);
    dragRacingLine = &racingLine;
    trackLength = length;
    tracker_ = std::make_unique<TrackProgressTracker>(car.GetTransform().Position(), racingLine);
}

void InputiPhone::DeInitialise(TruckRoot&) {
    links_.clear();
    tracker_.reset();
}

void InputiPhone::LinkUI() {
    UIButtonDrive* const controls = UIButtonDrive::Instance();
    if (!controls) return;
    UIButtonDrive::SetVisible(true);
    controls->truck = carController_;
    UIButtonDriveHud& hud = controls->Hud();
    links_.clear();
    links_.push_back(hud.steerChanged.Add([this](int value) { OnSteerChanged(value); }));
    links_.push_back(hud.throttleChanged.Add([this](int value) { OnThrottleChanged(value); }));
    links_.push_back(hud.cameraTapped.Add([this] { OnCamera(); }));
    links_.push_back(hud.respawnTapped.Add([this] { OnRespawn(); }));
    links_.push_back(hud.fireTapped.Add([this] { OnFireAction(); }));
    links_.push_back(hud.exhaustTapped.Add([this] { OnExhaustAction(); }));
    links_.push_back(hud.patrolLightTapped.Add([this] { OnPatrolLightAction(); }));
}

void InputiPhone::InitialiseActionButtons(TruckRoot& car) {
    TruckBody* const body = car.truckBody.Get();
    if (!body) return;
    if (body->onExhaustActionEnabled) body->ExhaustAction(onActionExhaust_ = body->exhaustActionState.value_or(false));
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
    if (carController_) carController_->GetSteeringValues(true);
}

void InputiPhone::SetDefaultTCSState(bool enabled) {
    defaultTCSEnabled_ = enabled;
    if (!carController_) return;
    carController_->aids->SetTractionControl(enabled);
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->SetTCSState(enabled);
}

bool InputiPhone::InvertRearSteer() {
    if (!invertRearSteer_)
        if (const auto saved = Database::GetSystemProperty(SystemPropertyEnum::InvertRearSteer))
            invertRearSteer_ = saved->valBool;
    return invertRearSteer_.value_or(false);
}

void InputiPhone::SetInvertRearSteer(bool invert) {
    invertRearSteer_ = invert;
    Database::SetSystemProperty(SystemPropertyEnum::InvertRearSteer, invert);
}

// ---- Taps

void InputiPhone::OnThrottleChanged(int value) {
    throttlePosition_ = value > 0;
    brakePosition_ = value < 0;
}

void InputiPhone::OnCamera() const {
    if (allowInput && carController_) carController_->cameras->NextCamera(true, false);
}

void InputiPhone::OnRespawn() {
    if (!allowInput || cooldown > 0) return;
    cooldown = 1;
    if (gameMode) gameMode->Respawn();
    else if (carController_) carController_->Respawn();
}

void InputiPhone::OnFireAction() { Toggle(onActionFire_, onFireActionEvent, &TruckBody::FireAction); }
void InputiPhone::OnPatrolLightAction() {
    Toggle(onActionPatrolLight_, onPatrolLightActionEvent, &TruckBody::PatrolLightAction);
}
void InputiPhone::OnExhaustAction() { Toggle(onActionExhaust_, onExhaustActionEvent, &TruckBody::ExhaustAction); }

void InputiPhone::Toggle(bool& state, const Event<bool>& told, void (TruckBody::*act)(bool)) {
    if (!allowInput || cooldown > 0) return;
    cooldown = 0.75f;
    told.Raise(state = !state);
    if (TruckBody* body = carController_ ? carController_->truckBody.Get() : nullptr) (body->*act)(state);
}

void InputiPhone::OnResetThrottleAndSteer() {
    steeringPosition_ = throttlePosition_ = brakePosition_ = 0;
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->Hud().ReleaseAll();
}

// ---- Driving

void InputiPhone::ManualSlowUpdate(TruckRoot& car) {
    if (!tracker_ || !dragRacingLine) return;
    tracker_->Update(car.GetTransform().Position());
    SetProgress(CountedWay(*dragRacingLine, tracker_->currentProgress));
}

void InputiPhone::Press(TruckRoot& car, Pedals& ofTruck) {
    throttle = steering = braking = 0;
    ReadPads(car);
    ReadActions();
    TrickMachine& tricks = *car.trickController;
    const ScriptDriveInput& script = car.scriptInput;
    if (!allowInput || script.throttle || script.brake || script.steer || script.rearSteer) attendance_.Begin();
    tricks.allowNewTricks = attendance_.Counts(*this, tricks.onGroundWheels == 0 && !tricks.onGroundBody);
    EaseThrottle(car);
    LetGoAfterFall(car);
    rawThrottle = throttle;
    if (!allowInput || blocked) Freeze();
    ofTruck = *this;
    if (!allowInput && pullsUp) ofTruck = PullUp(car);
}

// Taps are handled at the end of a step, since a respawn may destroy this truck.
void InputiPhone::ManualFixedUpdate(TruckRoot& car) {
    carController_ = &car;
    cooldown = std::max(cooldown - Time::Delta(), 0.f);
    felt_.Step(car);
    if (PlayerActions::respawn.IsDown() && !Has(UIButtonDriveHud::BlockedTaps(), DriveControl::Respawn)) OnRespawn();
    // While the controls are hidden, the player looks at something else: the editor of a world, the map, or a drone's view.
    const bool looksAtTruck = !UIButtonDrive::Instance() || UIButtonDrive::Visible();
    if (PlayerActions::changeCamera.IsDown() && looksAtTruck && !Has(UIButtonDriveHud::BlockedTaps(), DriveControl::Camera))
        car.cameras->NextCamera(true, false);
}

void InputiPhone::ReadPads(const TruckRoot& car) {
    static const DriveJoystick none;
    const UIButtonDrive* const controls = UIButtonDrive::Instance();
    const DriveJoystick& left = controls ? controls->Hud().joystickLeft : none;
    const DriveJoystick& right = controls ? controls->Hud().joystickRight : none;
    const bool rear = controls && UIButtonDrive::rearSteerJoystickMode;
    const auto drive = [this](const DriveJoystick& stick) {
        throttle = std::max(stick.axisY, 0.f);
        braking = std::max(-stick.axisY, 0.f);
    };
    rearSteering = rear ? right.axisX : 0;

    if (rear || steeringMode == InputMode::Joystick) {
        steering = std::clamp(left.axisX * 1.1f, -1.f, 1.f);
    } else if (steeringMode == InputMode::Tap) {
        steering = float(steeringPosition_);
    } else {
        const float tilt = Input::Tilt().x, beyond = MoveTowards(tilt, 0, kTiltDeadZone);
        steering = std::clamp(beyond + beyond * car.steerTime, -1.f, 1.f);
    }
    if (rear) {
        drive(left);
    } else if (throttleMode == InputMode::Joystick) {
        drive(right);
    } else if (throttleMode == InputMode::Tap) {
        throttle = float(throttlePosition_);
        braking = float(brakePosition_);
    }
}

void InputiPhone::ReadActions() {
    if (const float pulled = PlayerActions::downController.Value(); pulled > 0) braking = pulled;
    if (const float pulled = PlayerActions::upController.Value(); pulled > 0) throttle = pulled;
    if (PlayerActions::down.IsPressed()) braking = 1;
    if (PlayerActions::up.IsPressed()) throttle = 1;
    // A key's value sinks slowly after it is let go. A short tap needs that to have any effect, but after a long press the truck
    // would steer on, and its wheels take long enough to straighten.
    constexpr float kTap = 0.3f;
    float turned = PlayerActions::leftRight.Value();
    if (!PlayerActions::leftRight.IsPressed()) turned = std::clamp(turned, -kTap, kTap);
    if (std::abs(turned) > kDeadZone) steering = turned;
    if (const float rear = PlayerActions::rearSteer.Value(); std::abs(rear) > kDeadZone) rearSteering = rear;
    rearSteering = std::abs(rearSteering) <= kDeadZone ? 0 : std::clamp(rearSteering, -1.f, 1.f);
    if (rearSteering != 0 && InvertRearSteer()) rearSteering = -rearSteering;
}

static bool HasRearedUp(const TruckRoot& car) {
    constexpr float kSteep = 0.34f;  // sine of 20 degrees, from the ground under the rear wheels
    return std::ranges::any_of(car.allWheels, [&, ahead = car.GetTransform().Forward()](const Ref<Wheel>& wheel) {
        return wheel && wheel->contact.onGroundDown && Dot(ahead, wheel->contact.hitDownNormal) > kSteep;
    });
}

// A key is all or nothing. With a strong engine that keeps the nose up, where nothing steers, until the truck goes over. So the
// game then lets go a little, as a finger on a pedal would: at once for who steers or races, and for others when the truck has
// reared up. A ramp doesn't count as rearing up, so flips still have full power.
void InputiPhone::EaseThrottle(const TruckRoot& car) {
    constexpr float kTame = 1.9f,
                    kWild = 2.5f;  // power: up to 800 HP all is well, from 1,000 on nothing is left of the throttle
    constexpr float kLetsGo = 8, kPresses = 4;  // shares a second
    const auto down = [&](int wheel) { return car.allWheels[wheel] && car.allWheels[wheel]->contact.onGroundDown; };
    const bool onRearWheels = !down(0) && !down(1) && (down(2) || down(3));
    const bool isKey = throttle == 1 && PlayerActions::upController.Value() < 1;
    const bool letsGo = isKey && onRearWheels && (steering != 0 || tracker_ || HasRearedUp(car));
    const float share = letsGo ? 1 - Clamp01((car.drivetrain->powerMultiplier - kTame) / (kWild - kTame)) : 1;
    eased_ = MoveTowards(eased_, share, (share < eased_ ? kLetsGo : kPresses) * Time::Delta());
    if (isKey) throttle = std::max(eased_, 0.01f);  // not 0, since the key is still pressed
}

// Whoever rolls over takes the foot off the throttle. A key that is still held would have the wheels throw the truck on, and
// score all the time. So while the truck lies it only counts for whoever steers as well, which can bring the truck back onto its
// wheels, and not before it has stopped rolling. Once the truck stands, it drives on; but tricks count again only for those who
// steer or press the key anew, or after a while.
void InputiPhone::LetGoAfterFall(const TruckRoot& car) {
    constexpr double kSteady = 3;    // seconds
    constexpr float kStands = 0.5f;  // of its footing: half a second on its wheels
    constexpr float kRolls = 3;      // m/s
    const float footing = car.cardynamics->footing, before = std::exchange(footing_, footing);
    if (footing < 1) unsteadyAt_ = Time::Now();
    const bool isPressed = throttle > 0 || braking > 0, isPutUpright = footing == 1 && before == 0;
    const bool stands = footing >= kStands, isSteered = stands && steering != 0;
    if (footing == 0) hasLetGo_ = steering == 0;
    else if (!isPressed || isPutUpright || isSteered || Time::Now() - unsteadyAt_ > kSteady) hasLetGo_ = false;
    const bool rolls = footing == 0 && !car.isLastResort && Length(car.chassis->Velocity()) > kRolls;
    if (!isPressed || !(hasLetGo_ || rolls)) return;
    if (!stands) throttle = braking = 0;
    car.trickController->allowNewTricks = false;
}

void InputiPhone::Freeze() {
    clutchDisengaged = false;
    throttle = steering = rearSteering = braking = 0;
    if (!allowInput && throttleOverrideUsed) throttle = throttleOverride;
}

}  // namespace game
