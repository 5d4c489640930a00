#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/physics/query.h"
#include "game/driving/racingline/ai/vehicle_state_info.h"

namespace game {

// A driver's eye for other trucks: he passes one that is slower, follows it where he can't, closes the inside of the next
// corner to one behind him, and keeps clear of those beside him.
class Traffic {
public:
    explicit Traffic(VehicleStateInfo&);

    void UpdateTraffic(float lateral);  // metres that he is right of the line. Sets trafficOffset and trafficSpeed

private:
    struct Other {
        float distance, speed;
    };

    float ChooseLane();
    float KeepClear(float goal, float lateral);
    std::optional<Other> LaneBlocked(float offset);
    std::optional<Other> CastForTruck(Vec3 direction, float distance);
    std::optional<float> SideGap(Vec3 direction);
    engine::Filter OtherTrucks() const { return {.layers = truckMask_, .except = &state_.truck.GetObject()}; }
    Vec3 Origin() const;

    VehicleStateInfo& state_;
    const std::vector<float> cornerTurns_;  // for each point, of the next slow corner: 1 right, -1 left, 0 none
    const uint32_t truckMask_;
    std::array<engine::Hit, 16> castHits_;
};

}  // namespace game
