#include "game/driving/failures/chassis/steering_rack_failure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr struct {
    float load, scale, bias;
} kStages[] = {{1.45f, 0.68f, 0.06f}, {3, 0.38f, 0.14f}};

static bool IsFront(int corner) { return corner == 0 || corner == 1; }

Subscription SteeringRackFailure::Watch() {
    return coordinator_->wheelSampled.Add([this](Wheel& wheel) { OnWheelSample(wheel); });
}

void SteeringRackFailure::OnImpact(const TruckImpact& impact) {
    if (!IsFront(impact.wheelIndex) || !(OnWall(impact) || impact.landing)) return;
    const float awry = std::max(impact.offAxisLoad, 0.75f * impact.steer);
    if (awry >= 0.15f) AddLoad(impact.wheelIndex, (awry + 0.35f) * impact.power);
}

void SteeringRackFailure::OnWheelSample(const Wheel& wheel) {
    const float steering = std::abs(wheel.steering);
    if (steering <= 0.55f || wheel.broken || !wheel.contact.onGroundDown) return;
    const float halfWeight = wheel.body ? 0.5f * wheel.body->Mass() * Length(Physics::Gravity()) : 1;
    const float sideways = std::abs(wheel.contact.fy) / std::max(halfWeight, 1.f);
    if (const int corner = CornerOf(wheel); IsFront(corner) && sideways > 1.1f)
        AddLoad(corner, steering * Ramp(sideways, 1.1f, 3.5f) * 2.8f * Time::Delta());
}

void SteeringRackFailure::AddLoad(int side, float amount) {
    load_ += amount * Fragility(side);
    if (latch_.Has(1 - side)) side = 1 - side;
    const int next = latch_.StageOf(side) + 1;
    if (next < int(std::size(kStages)) && load_ >= jitter_() * kStages[next].load) Raise(side, next);
}

void SteeringRackFailure::ApplyFailure(int param) {
    const auto [point, stage] = Unpack(param);
    const int side = point > 0;
    if (latch_.Has(1 - side) || !latch_.TryEscalate(side, stage)) return;
    Truck().damageSteeringScale = kStages[stage > 0].scale;
    Truck().damageSteeringBias = kStages[stage > 0].bias * SideOf(side);
}

void SteeringRackFailure::Mend() {
    Truck().damageSteeringScale = 1;
    Truck().damageSteeringBias = 0;
    load_ = 0;
    jitter_.Forget();
}

}  // namespace game
