#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"
#include "game/driving/failures/wheels/locked_wheel_components.h"

namespace game {

// Hits and hard steering knock a hub out of true. Stage 0: its wheel steers less; 1: not at all; 2: it seizes, and is
// dragged along until it tears off. Points: the corners. It asks for one stage at a time.
class LockedWheelFailure final : public FailureModule {
public:
    LockedWheelFailure() : FailureModule(TruckFailureId::LockedWheel) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;
    void OnWheelRemoved(int corner) override;

private:
    struct Hub {
        float load = 0;
        Jitter jitter;
        double nextEscalate = 0;
        Owned<LockedWheelBendVisual> bend;
        Owned<SeizedWheelHinge> hinge;
        Owned<engine::SceneObject> scrape;
        Undo dragging, tornOff;
    };

    engine::Subscription Watch() override;
    void Mend() override { hubs_ = {}; }
    void OnWheelSample(const Wheel&);
    void AccumulateLoad(int corner, float amount);
    void Bend(int corner, Wheel&, int stage);
    void Seize(int corner, Wheel&);

    std::array<Hub, kCorners> hubs_;
};

}  // namespace game
