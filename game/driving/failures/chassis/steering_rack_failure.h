#pragma once

#include "game/driving/failures/failure_module.h"

namespace game {

// Walls, landings on turned wheels and hard cornering bend the rack: the truck steers less, and pulls to the side that
// took the load. Points: 0 left, 1 right; only one of them fails. Two stages.
class SteeringRackFailure final : public FailureModule {
public:
    SteeringRackFailure() : FailureModule(TruckFailureId::SteeringRack) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    engine::Subscription Watch() override;
    void Mend() override;
    void OnWheelSample(const Wheel&);
    void AddLoad(int side, float amount);

    float load_ = 0;
    Jitter jitter_;
};

}  // namespace game
