#include "game/driving/failures/chassis/axle_off_failure.h"

#include "engine/core/time.h"
#include "game/driving/failures/chassis/link_rod_failure.h"

using namespace engine;

namespace game {

Subscription AxleOffFailure::Watch() {
    return coordinator_->suspensionLoadSampled.Add([this](const TruckSuspensionLoad& load) { OnSuspensionLoad(load); });
}

void AxleOffFailure::OnSuspensionLoad(const TruckSuspensionLoad& load) {
    const int axle = load.corner / 2;
    if (!IsCorner(load.corner) || latch_.Has(axle)) return;
    const float severity = std::max({Ramp(load.jointStretch, 0.24f, 0.5f), Ramp(load.jointStretchRate, 0.75f, 2.75f),
                                     Ramp(load.axleAngle, 28, 58), Ramp(JointLoad(load), 3, 8)});
    float& wear = axles_[axle].tearWear;
    if (severity > 0) wear += severity * (AxleMountCompromised(axle) ? 2.5f : 1.25f) * Fragility(axle) * Time::Delta();
    else wear = std::max(wear - 0.1f * Time::Delta(), 0.f);
    TryTearOff(axle);
}

void AxleOffFailure::OnImpact(const TruckImpact& impact) {
    const int axle = impact.axleIndex;
    if (!(impact.axleStrike || impact.landing) || !IsAxle(axle) || latch_.Has(axle)) return;
    const bool weak = AxleMountCompromised(axle);
    if (impact.axleStrike) axles_[axle].tearWear += impact.power * (weak ? 0.75f : 0.375f) * Fragility(axle);
    else if (weak) axles_[axle].tearWear += impact.power * 0.5f * Fragility(axle);
    TryTearOff(axle);
}

bool AxleOffFailure::AxleMountCompromised(int axle) const {
    using enum TruckFailureId;
    const auto failed = [&](TruckFailureId id, int point) { return coordinator_->GetRaisedFailureStage(id, point) >= 0; };
    if (failed(ChassisTwist, 0) || failed(ChassisTwist, 1)) return true;
    for (const int corner : {2 * axle, 2 * axle + 1}) {
        if (failed(Suspension, corner) || failed(AxleBend, corner)) return true;
        for (const int rod : LinkRodFailure::RodsOf(corner))
            if (failed(LinkRod, rod)) return true;
    }
    return false;
}

void AxleOffFailure::TryTearOff(int axle) {
    if (axles_[axle].tearWear >= 4 * axles_[axle].tearJitter()) Raise(axle, 0);
}

void AxleOffFailure::ApplyFailure(int param) {
    const int axle = TruckFailureParam::Point(param);
    if (IsAxle(axle) && latch_.TryEscalate(axle, 0)) coordinator_->DetachAxle(axle);
}

}  // namespace game
