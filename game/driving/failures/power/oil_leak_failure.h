#pragma once

#include "game/driving/failures/effects/oil_leak_trail.h"
#include "game/driving/failures/failure_module.h"

namespace game {

// Knocks from below or above crack the sump. Stage 0: it seeps; 1: it pours, from half empty on; 2: it is dry, and the
// engine wears out whenever it works. One point. The oil that is left is the controller's engineOilFraction.
class OilLeakFailure final : public FailureModule {
public:
    OilLeakFailure() : FailureModule(TruckFailureId::OilLeak) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    engine::Subscription Watch() override;
    void Mend() override;
    void OnDriveSample(float rpmNorm, float torque);
    engine::Transform& ResolveEngine();
    Vec3 LeakSourcePosition();
    OilLeakTrail* Trail() const;

    Owned<engine::SceneObject> leak_;
    engine::Ref<engine::Transform> engine_;
    float impactWear_ = 0;
    bool engineStarved_ = false;
};

}  // namespace game
