#pragma once

#include <optional>
#include <vector>

#include "game/driving/racingline/ai/vehicle_state_info.h"

namespace game {

// A driver's eye for other trucks: passes one that is slower, follows it where that can't be done, closes the inside of the
// next corner to one behind, and keeps clear of those alongside.
class Traffic {
public:
    explicit Traffic(VehicleStateInfo&);

    void UpdateTraffic(float lateral);  // metres that the truck is right of the line. Sets trafficOffset and trafficSpeed

private:
    struct Other {
        float distance, speed;
    };

    float ChooseLane();
    float KeepClear(float goal, float lateral);
    std::optional<Other> LaneBlocked(float offset) const;
    std::optional<Other> FindTruck(Vec3 direction, float distance) const;
    std::optional<float> SideGap(Vec3 direction) const;
    void FindNear();

    VehicleStateInfo& state_;
    // for each point, how the next slow corner turns: 1 right, -1 left, 0: there is none
    const std::vector<float> cornerTurns_;

    // A nearby truck, as the rectangle of ground that it covers.
    struct Near {
        Vec3 centre, forward, right, velocity;  // all seen from above, except for the velocity
        float length = 0, width = 0;            // half the length and half the width
    };
    std::vector<Near> near_;
};

}  // namespace game
