#pragma once

#include <optional>

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/wheels/shedding_tyre.h"

namespace game {

// Burnouts, slides and hard hits take a tyre off its rim, a soft one much sooner. Stage 0: it bulges; 1: it peels off, and
// the wheel runs on its rim; 2: it bursts, and the rim wears until the wheel goes too. Points: the corners.
class TireOffFailure final : public FailureModule {
public:
    TireOffFailure() : FailureModule(TruckFailureId::TireOff) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;
    void OnWheelRemoved(int corner) override;

private:
    struct Strain {
        float burnout = 0, rimWear = 0;
        bool grinds = false;       // the bare rim is on the ground
        double nextLookBelow = 0;  // when it next looks for ground below the rim
        Jitter burnoutJitter, rimDetachThreshold;
    };

    engine::Subscription Watch() override;
    void Mend() override;
    void OnWheelSampled(const Wheel&);
    void BurnOut(const Wheel&, int corner);
    void WearRimOff(const Wheel&, int corner);
    bool Deflated(int corner) const { return coordinator_->GetRaisedFailureStage(TruckFailureId::TireDeflate, corner) >= 0; }

    std::array<Strain, kCorners> strain_;
    std::array<std::optional<SheddingTyre>, kCorners> fx_;
    double nextRaiseTime_ = 0;  // keeps a single blow from taking all four tyres

    // The hull that a wheel has for when it is off would drag beside the rim's capsule. It is switched on again only when
    // the repair is over: the controller puts a lost wheel back as it found it, after Mend.
    std::vector<engine::Ref<engine::Collider>> hullsOff_;
    engine::Subscription repaired_;
};

}  // namespace game
