#pragma once

#include "engine/core/maths.h"

namespace game {

class TruckRoot;

// Makes the player's pad shake as the truck does: landings and crashes hard, the engine a little. Does nothing while the
// player has switched vibration off.
class FeltDrive {
public:
    void Step(const TruckRoot&);  // call it in each physics step

private:
    engine::Vec3 velocity_;
    float jolt_ = 0;  // how hard the last blow still shakes the pad, 0 to 1
    double next_ = 0;
};

}  // namespace game
