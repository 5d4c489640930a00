#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"

namespace game {

// One wheel spinning away under power, sharp reversals and strikes blow the differential of an axle: the wheel on that side
// is hardly driven any more, and the axle smokes. Points: the corners, of which one on each axle can fail. One stage.
class DifferentialFailure final : public FailureModule {
public:
    DifferentialFailure() : FailureModule(TruckFailureId::Differential) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    struct Axle {
        float stress = 0;
        Jitter jitter;
        Owned<engine::SceneObject> smoke;
    };

    engine::Subscription Watch() override;
    void Mend() override;
    void OnDriveSample(float torque);
    void StressAxle(int axle, float torque, bool reversal);
    bool AxleAlreadyBlown(int axle) const { return latch_.Has(2 * axle) || latch_.Has(2 * axle + 1); }
    void TryBreak(int corner);

    std::array<Axle, kAxles> axles_;
    float lastTorque_ = 0;
};

}  // namespace game
