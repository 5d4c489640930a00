#include "game/driving/failures/wheels/tire_off_failure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

static constexpr std::array<float, 3> BurnoutStage{1.2f, 2.5f, 3.2f}, BurnoutStageSim{0.8f, 1.7f, 2.2f};
static constexpr std::array<float, 3> kGrip{0.85f, 0.4f, 0.2f}, kGripSim{0.7f, 0.28f, 0.12f};
static constexpr int kTorn = 2;

// ---- Strain

Subscription TireOffFailure::Watch() {
    repaired_ = coordinator_->onRepaired.Add([this] {
        for (const Ref<Collider>& hull : std::exchange(hullsOff_, {}))
            if (hull) hull->SetEnabled(true);
    });
    return coordinator_->wheelSampled.Add([this](Wheel& wheel) { OnWheelSampled(wheel); });
}

void TireOffFailure::OnWheelSampled(const Wheel& wheel) {
    const int corner = CornerOf(wheel);
    if (corner < 0 || wheel.broken) return;
    if (latch_.StageOf(corner) >= kTorn) WearRimOff(wheel, corner);
    else BurnOut(wheel, corner);
}

void TireOffFailure::BurnOut(const Wheel& wheel, int corner) {
    Strain& strain = strain_[corner];
    const float speed = Truck().back ? Length(Truck().back->Velocity()) : 0, harmless = Tuned(5.f, 3.5f);
    const float slip = std::abs(std::abs(wheel.angularVelocity) * wheel.radius - speed),
                slide = std::abs(wheel.contact.slipAmount);
    if (wheel.contact.onGroundDown && (slip > harmless || slide > 2)) {
        const float excess = std::max(Ramp(slip, harmless, harmless + Tuned(10.f, 8.f)), Ramp(slide, 2, 10));
        strain.burnout +=
            Time::Delta() * Tuned(1.5f, 2.2f) * (1 + excess) * (Deflated(corner) ? 2.5f : 1) * Fragility(corner);
    } else {
        strain.burnout = std::max(strain.burnout - 0.08f * Time::Delta(), 0.f);
    }

    const int next = std::max(latch_.StageOf(corner), coordinator_->GetRaisedFailureStage(Id(), corner)) + 1;
    if (next > kTorn) return;
    const float threshold = Tuned(BurnoutStage, BurnoutStageSim)[next] * strain.burnoutJitter();
    if (strain.burnout < threshold) return;
    if (Random::Shared().Share() < 0.5 && Raise(corner, next)) strain.burnoutJitter.Forget();
    else strain.burnout = threshold / 2;
}

void TireOffFailure::WearRimOff(const Wheel& wheel, int corner) {
    Strain& strain = strain_[corner];
    const float radius = fx_[corner] ? fx_[corner]->RimRadius() : 0;
    const float grind =
        std::abs(radius * std::abs(wheel.angularVelocity) - (wheel.body ? Length(wheel.body->Velocity()) : 0));
    if (grind < 6 && strain.rimWear == 0)
        return;  // returns here mostly, since a look at the ground costs as much as the wheel's rays
    if (Time::Reached(strain.nextLookBelow)) {
        strain.nextLookBelow = Time::Now() + 0.1;  // it takes seconds to wear off
        const Layers& layers = Layers::Instance();
        strain.grinds =
            radius > 0 &&
            Physics::Raycast({wheel.GetTransform().Position() + Vec3{0, 0.1f, 0}, {0, -1, 0}}, radius * 1.25f + 0.15f,
                             {.layers = layers.ground | layers.metal | layers.wall, .except = &Truck().GetObject()});
    }
    if (!strain.grinds || grind < 6) {
        strain.rimWear = std::max(strain.rimWear - (strain.grinds ? 0.05f : 0.1f) * Time::Delta(), 0.f);
        return;
    }
    strain.rimWear += (0.15f + 0.6f * Ramp(grind, 6, 35)) * (0.75f + 0.6f * Clamp01(Fragility(corner))) * Time::Delta();
    if (strain.rimWear >= strain.rimDetachThreshold(5, 8)) coordinator_->RemoveWheel(corner, true, 0);
}

void TireOffFailure::OnImpact(const TruckImpact& impact) {
    const int corner = impact.wheelIndex;
    if (!LiveWheel(corner) || !Time::Reached(nextRaiseTime_)) return;
    const auto rolls = [&](float chance) {
        return chance > 0 && coordinator_->RollFailureChance(Id(), corner, chance, true);
    };
    const int stage = latch_.StageOf(corner);
    if (stage >= kTorn) {
        const float rim = Threshold(Tuned(10.f, 7.f));
        if (rolls(0.5f * Ramp(impact.power, 0.9f * rim, 1.4f * rim))) coordinator_->RemoveWheel(corner, true, 0);
        return;
    }
    const float strength = Threshold(Tuned(4.5f, 3.f)) * (Deflated(corner) ? 0.55f : 1);
    const bool hard = OnWall(impact) || Layers::Instance().metal >> (impact.layer & 31) & 1;
    if (!rolls(Ramp(impact.power, 0.85f * strength, 1.15f * strength) * (hard ? 1 : 0.5f))) return;
    nextRaiseTime_ = Time::Now() + 0.4;
    Raise(corner, stage >= 1 ? kTorn : 1);
}

// ---- Effects

void TireOffFailure::ApplyFailure(int param) {
    const auto [corner, stage] = Unpack(param);
    if (!WheelAt(corner) || !latch_.TryEscalate(corner, stage) || !LiveWheel(corner)) return;
    Wheel& wheel = *WheelAt(corner);
    if (ITruckFailureModule* air = coordinator_->GetModule(TruckFailureId::TireDeflate)) air->ClearWheel(corner);
    coordinator_->SetGripFactor(Id(), corner, Tuned(kGrip, kGripSim)[std::min(stage, kTorn)]);

    SheddingTyre& tyre = fx_[corner] ? *fx_[corner] : fx_[corner].emplace(wheel, corner);
    if (stage == 0) return tyre.Bulge();
    if (stage == 1) tyre.Peel();
    else tyre.Burst();
    if (Collider* hull = wheel.tireOffCollider.Get(); hull && hull->Enabled()) {
        hull->SetEnabled(false);
        hullsOff_.push_back(hull);
    }
}

void TireOffFailure::OnWheelRemoved(int corner) {
    if (IsCorner(corner) && fx_[corner]) fx_[corner]->PrepareDetachedRim();
}

void TireOffFailure::Mend() {
    // A tyre that bulged may have lost its air since. What was done to it last must be taken back first.
    ITruckFailureModule* const air = coordinator_->GetModule(TruckFailureId::TireDeflate);
    for (int corner = 0; corner < kCorners; corner++) {
        if (air && fx_[corner]) air->ClearWheel(corner);
        fx_[corner].reset();
    }
    strain_ = {};
    nextRaiseTime_ = 0;
}

}  // namespace game
