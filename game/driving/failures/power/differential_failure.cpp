#include "game/driving/failures/power/differential_failure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/effects/smoke_fx.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kDriven = 28;  // N m: less does no harm

Subscription DifferentialFailure::Watch() {
    return coordinator_->driveSampled.Add([this](float, float torque) { OnDriveSample(torque); });
}

void DifferentialFailure::OnDriveSample(float torque) {
    if (!Drive()) return;
    const float before = std::exchange(lastTorque_, torque);
    const bool reversal = before * torque < 0 && std::min(std::abs(before), std::abs(torque)) > kDriven;
    if (Drive()->transmission != Transmissions::RWD) StressAxle(0, std::abs(torque), reversal);
    if (Drive()->transmission != Transmissions::FWD) StressAxle(1, std::abs(torque), reversal);
}

void DifferentialFailure::StressAxle(int axle, float torque, bool reversal) {
    const Wheel *left = LiveWheel(2 * axle), *right = LiveWheel(2 * axle + 1);
    if (!left || !right || AxleAlreadyBlown(axle)) return;
    const auto tread = [](const Wheel& wheel) { return std::abs(wheel.angularVelocity) * std::max(wheel.radius, 0.1f); };
    const float lead = tread(*right) - tread(*left), apart = std::abs(lead);  // m/s

    float strain = Ramp(torque, kDriven, 180) * Ramp(apart, 4, 14) * 4.5f * Time::Delta();
    if (reversal && apart > 2) strain += 0.75f;
    axles_[axle].stress += strain * Fragility(2 * axle);
    TryBreak(2 * axle + (lead > 0));
}

void DifferentialFailure::OnImpact(const TruckImpact& impact) {
    const int axle = impact.axleIndex;
    if (!impact.axleStrike || !IsAxle(axle) || AxleAlreadyBlown(axle)) return;
    const int corner = std::clamp(impact.wheelIndex, 2 * axle, 2 * axle + 1);
    axles_[axle].stress += impact.power * (impact.offAxisLoad * 0.75f + 0.25f) * Fragility(corner);
    TryBreak(corner);
}

void DifferentialFailure::TryBreak(int corner) {
    Axle& axle = axles_[corner / 2];
    if (axle.stress >= 1.8f * axle.jitter(0.82f, 1.12f)) Raise(corner, 0);
}

void DifferentialFailure::ApplyFailure(int param) {
    const int corner = TruckFailureParam::Point(param), axle = corner / 2;
    if (!IsCorner(corner) || AxleAlreadyBlown(axle)) return;
    latch_.TryEscalate(corner, 0);
    if (Wheel* failed = WheelAt(corner)) failed->damageDifferentialTorqueScale = 0.03f;
    if (Wheel* other = WheelAt(corner ^ 1)) other->damageDifferentialTorqueScale = 0.9f;

    Transform* mount = TruckFailureUtility::FindDeep(Truck().GetTransform(), axle ? "AxelBPivot" : "AxelFPivot");
    if (const Body* body = coordinator_->AxleBody(axle); !mount && body) mount = &body->GetTransform();
    if (!mount) return;
    axles_[axle].smoke = SceneObject::Create(axle ? "RearDifferentialSmoke" : "FrontDifferentialSmoke", mount);
    axles_[axle].smoke->Add<MechanicalSmokeFx>().Init(MechanicalSmokeMode::Differential, Truck(), nullptr, 1);
}

void DifferentialFailure::Mend() {
    for (int corner = 0; corner < kCorners; corner++)
        if (Wheel* wheel = WheelAt(corner)) wheel->damageDifferentialTorqueScale = 1;
    axles_ = {};
    lastTorque_ = 0;
}

}  // namespace game
