#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"

namespace game {

// The differential of an axle breaks when one wheel spins under power, the direction changes sharply, or something strikes
// it: the wheel on that side gets hardly any drive, and the axle smokes. Points are the corners; on each axle, one of them
// can fail. One stage.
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
