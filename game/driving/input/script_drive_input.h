#pragma once

#include <optional>

namespace game {

// What a script holds down, whatever the driver does. The rest stays his.
struct ScriptDriveInput {
    std::optional<float> throttle, brake, steer, rearSteer;

    void Apply(float& ofThrottle, float& ofBrake, float& ofSteer, float& ofRearSteer) const {
        ofThrottle = throttle.value_or(ofThrottle);
        ofBrake = brake.value_or(ofBrake);
        ofSteer = steer.value_or(ofSteer);
        ofRearSteer = rearSteer.value_or(ofRearSteer);
    }
};

}  // namespace game
