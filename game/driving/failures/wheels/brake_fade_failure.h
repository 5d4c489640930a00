#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"

namespace game {

// Hard braking at speed heats a brake until it fades. Stage 0: it keeps 15 % of its torque, and smokes; 1: it is gone.
// Points: the corners.
class BrakeFadeFailure final : public FailureModule {
public:
    BrakeFadeFailure() : FailureModule(TruckFailureId::BrakeFade) {}

    void ApplyFailure(int param) override;

private:
    struct Brake {
        float heat = 0;
        Jitter jitter;
        Owned<engine::SceneObject> smoke;
    };

    engine::Subscription Watch() override;
    void Mend() override;
    void OnWheelSample(const Wheel&);

    std::array<Brake, kCorners> brakes_;
};

}  // namespace game
