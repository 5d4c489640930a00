#pragma once

namespace game {

// What a driver wants. Pedals from 0 to 1; steering from -1, which is left.
struct Outputs {
    float accelerator = 0, brake = 0, steering = 0, rearSteering = 0, handbrake = 0;
    bool respawn = false;
};

}  // namespace game
