#include "game/driving/input/touch_input.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/shell/player_actions.h"

using namespace engine;

namespace game {

static constexpr float kDeadZone = 0.05f, kTiltDeadZone = 0.2f;

InputiPhone::InputiPhone(InputMode steering, InputMode throttle) : steeringMode(steering), throttleMode(throttle) {
    isBase = blocked = false;
}

void InputiPhone::Initialise(CarController& car) {
    InputBase::Initialise(car);
    LinkUI(car);
}
void InputiPhone::DeInitialise(CarController&) { links.clear(); }

void InputiPhone::LinkUI(CarController& car) {
    UIButtonDrive* const controls = UIButtonDrive::Instance();
    if (!controls) return;
    UIButtonDrive::SetVisible(true);
    controls->truck = &car;
    UIButtonDriveHud& hud = controls->Hud();
    links.clear();
    links.push_back(hud.SteerChanged.Add([this](int value) { OnSteerChanged(value); }));
    links.push_back(hud.ThrottleChanged.Add([this](int value) { OnThrottleChanged(value); }));
    links.push_back(hud.CameraTapped.Add([&car] { car.NextCamera(true, false); }));
    links.push_back(hud.RespawnTapped.Add([this, &car] { OnRespawn(car); }));
}

void InputiPhone::OnThrottleChanged(int value) {
    throttlePosition = value > 0;
    brakePosition = value < 0;
}

void InputiPhone::OnRespawn(CarController& car) {
    if (!AllowInput || cooldown > 0) return;
    car.Respawn();
    cooldown = 1;
}

void InputiPhone::OnResetThrottleAndSteer() {
    steeringPosition = throttlePosition = brakePosition = 0;
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->Hud().ReleaseAll();
}

void InputiPhone::ManualFixedUpdate(CarController& car) {
    cooldown = std::max(cooldown - Time::Delta(), 0.f);
    throttle = steering = braking = 0;
    ReadPads(car);
    ReadActions();
    if (PlayerActions::Respawn.IsDown() && !Has(UIButtonDriveHud::BlockedTaps(), DriveControl::Respawn)) OnRespawn(car);
    if (PlayerActions::ChangeCamera.IsDown() && !Has(UIButtonDriveHud::BlockedTaps(), DriveControl::Camera))
        car.NextCamera(true, false);
    RawThrottle = throttle;
    if (!AllowInput || blocked) Freeze();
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
}

void InputiPhone::Freeze() {
    ClutchDisengaged = false;
    throttle = steering = rearSteering = braking = 0;
    if (!AllowInput && ThrottleOverrideUsed) throttle = ThrottleOverride;
}

}  // namespace game
