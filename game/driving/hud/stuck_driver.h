#pragma once

#include "engine/core/maths.h"

namespace game {

class TruckRoot;

// Notices that a driver tries to drive and gets nowhere, as between two parked trucks. It doesn't matter which way they try.
class StuckDriver {
public:
    bool Update(const TruckRoot&, float seconds);  // true: since 3 seconds

private:
    engine::Vec3 from_;
    float heading_ = 0, tried_ = 0;  // degrees, seconds
    double respawned_ = -1;
};

}  // namespace game
