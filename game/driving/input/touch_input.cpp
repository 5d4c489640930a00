#include "game/driving/input/touch_input.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/shell/player_actions.h"

using namespace engine;

namespace game {

static constexpr float kDeadZone = 0.05f, kTiltDeadZone = 0.2f;

InputiPhone::InputiPhone(InputMode steering, InputMode throttle) : steeringMode(steering), throttleMode(throttle) {
    isBase = blocked = false;
}

void InputiPhone::OnThrottleChanged(int value) {
    throttlePosition = value > 0;
    brakePosition = value < 0;
}

void InputiPhone::OnResetThrottleAndSteer() { steeringPosition = throttlePosition = brakePosition = 0; }

void InputiPhone::ManualFixedUpdate(CarController& car) {
    cooldown = std::max(cooldown - Time::Delta(), 0.f);
    throttle = steering = braking = 0;
    ReadPads(car);
    ReadActions();
    if (PlayerActions::Respawn.IsDown() && AllowInput && cooldown <= 0) {
        car.Respawn();
        cooldown = 1;
    }
    RawThrottle = throttle;
    if (!AllowInput || blocked) Freeze();
}

void InputiPhone::ReadPads(const CarController& car) {
    if (steeringMode == InputMode::Tap) {
        steering = float(steeringPosition);
    } else if (steeringMode == InputMode::Accelerometer) {
        const float tilt = Input::Tilt().x, beyond = MoveTowards(tilt, 0, kTiltDeadZone);
        steering = std::clamp(beyond + beyond * car.steerTime, -1.f, 1.f);
    }
    if (throttleMode == InputMode::Tap) {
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
    const float rear = PlayerActions::RearSteer.Value();
    rearSteering = std::abs(rear) <= kDeadZone ? 0 : std::clamp(rear, -1.f, 1.f);
}

void InputiPhone::Freeze() {
    ClutchDisengaged = false;
    throttle = steering = rearSteering = braking = 0;
    if (!AllowInput && ThrottleOverrideUsed) throttle = ThrottleOverride;
}

}  // namespace game
