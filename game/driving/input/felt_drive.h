#pragma once

#include "engine/core/maths.h"

namespace game {

class TruckRoot;

// Makes the player's pad shake as the truck does: landings and crashes hard, the engine a little. As the option says.
class FeltDrive {
public:
    void Step(const TruckRoot&);  // each physics step

private:
    engine::Vec3 velocity_;
    float jolt_ = 0;  // share of the hardest, as it dies away
    double next_ = 0;
};

}  // namespace game
