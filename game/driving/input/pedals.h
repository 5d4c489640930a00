#pragma once

#include <optional>

namespace game {

// The pedals of a truck, whoever presses them. At the start of a physics step the driver sets them, then a script may change
// them. After that, everybody else reads them: engine and drivetrain, sounds, cockpit, tricks, failures, the recorder,
// peers.
struct Pedals {
    float throttle = 0, braking = 0;       // 0 to 1
    float steering = 0, rearSteering = 0;  // -1 is left
    float handbrake = 0;
    bool clutchDisengaged = false;  // the clutch is held out, for a launch
};

// What a script holds down, whatever the driver does. The rest stays with the driver.
struct ScriptDriveInput {
    std::optional<float> throttle, brake, steer, rearSteer;

    void Apply(Pedals& pedals) const {
        pedals.throttle = throttle.value_or(pedals.throttle);
        pedals.braking = brake.value_or(pedals.braking);
        pedals.steering = steer.value_or(pedals.steering);
        pedals.rearSteering = rearSteer.value_or(pedals.rearSteering);
    }
};

}  // namespace game
