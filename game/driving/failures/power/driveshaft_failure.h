#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"

namespace game {

// Power on wheels that spin or fly, landing under power and sharp reversals wear a shaft out. Stage 0: it shudders; 1: it
// snaps and falls, and the other axle gets the drive. The second that snaps keeps some, so the truck can still crawl.
// Points: the axles.
class DriveshaftFailure final : public FailureModule {
public:
    DriveshaftFailure() : FailureModule(TruckFailureId::Driveshaft) {}

    void ApplyFailure(int param) override;
    void Prewarm() override;

private:
    struct Shaft {
        float stress = 0;
        Jitter jitter;
        bool wasFullyAirborne = false;
        Owned<engine::SceneObject> shudder, clone, grind;
        Undo hidden;
    };

    engine::Subscription Watch() override;
    void Mend() override;
    void OnDriveSampled(float torque);
    void UpdateAxle(int axle, bool driven, bool reversal);
    engine::Transform* ResolveShaft(int axle) const;
    void SnapShaftOff(int axle, engine::Transform& part);
    void ApplyDriveCut(int axle);

    std::array<Shaft, kAxles> shafts_;
    float lastTorque_ = 0;
};

}  // namespace game
