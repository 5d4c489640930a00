#include "game/driving/failures/chassis/suspension_failure.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

namespace {

constexpr double kHeavyHold = 45;  // seconds

// Strain adds up while a spring is overloaded, and wears off while it isn't.
constexpr float kStrainPerSecond = 10;               // at the greatest overload
constexpr float kRelief = 2;                         // a second
constexpr float kCollapseStrain = 26;                // at which a spring of an average truck collapses
constexpr float kStageShares[] = {0.35f, 1, 1.25f};  // of that strain, at which each stage begins

// Up to `from`, a load is none of the spring's business; from `to` on, it is the greatest overload.
struct Limit {
    float TruckSuspensionLoad::* load;
    float from, to;
};
constexpr Limit kLimits[] = {
    {&TruckSuspensionLoad::compressionRatio, 0.55f, 0.95f},  // shares of the wheel's radius
    {&TruckSuspensionLoad::compressionRate, 2.5f, 8},        // m/s
    {&TruckSuspensionLoad::contactLoad, 1.75f, 4.5f},        // times the load at rest
    {&TruckSuspensionLoad::jointStretch, 0.18f, 0.45f},      // metres
    {&TruckSuspensionLoad::jointStretchRate, 0.5f, 2.5f},    // m/s
    {&TruckSuspensionLoad::axleAngle, 22, 48},               // degrees
};
constexpr float kJointFrom = 1.5f, kJointTo = 5;  // the same for the joint's force, in weights of the axle

float Overload(const TruckSuspensionLoad& load, float jointLoad) {
    float most = Ramp(jointLoad, kJointFrom, kJointTo);
    for (const Limit& limit : kLimits) most = std::max(most, Ramp(load.*limit.load, limit.from, limit.to));
    return most;
}

// What becomes of a sound spring.
struct Ruin {
    float rate, damping;  // factors
    float bumpStop;       // metres that it grows
    float bounce;         // a factor
};
constexpr Ruin kSagged{.rate = 0.2f, .damping = 1.8f, .bumpStop = 0.12f, .bounce = 0.75f},
    kCollapsed{.rate = 0.02f, .damping = 2.8f, .bumpStop = 0.18f, .bounce = 0};

constexpr float kSaggedDepth = 0.8f;  // how far a corner has come down that only sags; 1: all the way
constexpr float kAxleTilt = 42;       // degrees, if one side is all the way down and the other one is sound

}  // namespace

Subscription SuspensionFailure::Watch() {
    heavyUnlockTime_ = Time::Now() + kHeavyHold;
    return coordinator_->suspensionLoadSampled.Add([this](const TruckSuspensionLoad& load) { OnSuspensionLoad(load); });
}

bool SuspensionFailure::HeavyStagesLocked() const { return !Time::Reached(heavyUnlockTime_); }

Wheel* SuspensionFailure::GetWheel(const TruckRoot& car, int corner) {
    return IsCorner(corner) && corner < int(car.allWheels.size()) ? car.allWheels[corner].Get() : nullptr;
}

Transform* SuspensionFailure::GetShock(const TruckRoot& car, int corner) {
    static constexpr std::string_view kNames[kCorners] = {"ShockFL", "ShockFR", "ShockBL", "ShockBR"};
    return IsCorner(corner) ? TruckFailureUtility::FindDeep(car.GetTransform(), kNames[corner]) : nullptr;
}

// ---- Strain

float SuspensionFailure::EscalateTarget(int corner) {
    return kCollapseStrain * corners_[corner].target() / Fragility(corner);
}

void SuspensionFailure::OnSuspensionLoad(const TruckSuspensionLoad& load) {
    if (!IsCorner(load.corner)) return;
    const float overload = Overload(load, JointLoad(load));
    Corner& corner = corners_[load.corner];
    corner.stress = std::max(corner.stress + (overload > 0 ? kStrainPerSecond * overload : -kRelief) * Time::Delta(), 0.f);
    const float target = EscalateTarget(load.corner);
    if (HeavyStagesLocked()) corner.stress = std::min(corner.stress, kStageShares[Sagged] * target);

    const int next = latch_.StageOf(load.corner) + 1;
    if (next > Sheared || corner.stress < kStageShares[next] * target) return;
    RaiseStage(load.corner, next);
    if (next < Sheared) return;
    corner.stress = 0;
    corner.target.Forget();
}

// The harder the hit, the likelier: from 15 % below the threshold up to 15 % above it.
bool SuspensionFailure::RollImpact(int corner, float power, float threshold) {
    const float chance = Ramp(power, 0.85f * Threshold(threshold), 1.15f * Threshold(threshold));
    return chance > 0 && coordinator_->RollFailureChance(Id(), corner, chance, true);
}

void SuspensionFailure::OnImpact(const TruckImpact& impact) {
    const int at = impact.wheelIndex;
    if (!IsCorner(at)) return;
    // The power of a hit at which each stage comes
    const float sags = Tuned(9.f, 6.f), collapses = Tuned(18.f, 12.f), shears = Tuned(22.f, 15.f);
    if (latch_.StageOf(at) >= Collapsed) {
        if (RollImpact(at, impact.power, shears)) RaiseStage(at, Sheared);
    } else if (RollImpact(at, impact.power, collapses)) {
        RaiseStage(at, Collapsed);
    } else if (RollImpact(at, impact.power, sags)) {
        RaiseStage(at, Sagged);
        Corner& corner = corners_[at];
        corner.stress += impact.power;
        const float target = EscalateTarget(at);
        if (HeavyStagesLocked()) {
            corner.stress = std::min(corner.stress, kStageShares[Sagged] * target);
        } else if (corner.stress >= target) {
            RaiseStage(at, Collapsed);
            corner.target.Forget();
        }
    }
}

void SuspensionFailure::RaiseStage(int corner, int stage) {
    if (HeavyStagesLocked()) stage = Sagged;
    if (!Raise(corner, stage) || stage < Sheared || std::exchange(corners_[corner].pinRaised, true)) return;
    const int opposite = corner ^ 1;
    if (corners_[opposite].pinRaised) TryAxleOffCascade(corner / 2);
}

void SuspensionFailure::TryAxleOffCascade(int axle) {
    if (coordinator_->RollFailureChance(TruckFailureId::AxleOff, axle, Tuned(0.6f, 0.85f), false))
        coordinator_->TryRaiseFailure(TruckFailureId::AxleOff, TruckFailureParam::Pack(axle, 0), true);
}

// ---- Effects

void SuspensionFailure::ApplyFailure(int param) {
    const auto [corner, stage] = Unpack(param);
    if (!IsCorner(corner) || !latch_.TryEscalate(corner, stage)) return;
    SoftenSpring(corner, stage);

    Owned<SceneObject>& object = corners_[corner].visual;
    if (!object) {
        object = SceneObject::Create("SuspensionCollapse_" + std::to_string(corner), &Truck().GetTransform());
        object->Add<SuspensionCollapseVisual>().Init(Truck(), corner);
    }
    auto& visual = *object->Get<SuspensionCollapseVisual>();
    visual.SetStage(stage, Tuned(false, true));
    if (stage >= Sheared) visual.SnapPin(Tuned(false, true));
    ApplyAxleSag();
}

// Of the values that are changed here, only the bounce scale changes how the truck drives.
void SuspensionFailure::SoftenSpring(int corner, int stage) {
    Wheel* const wheel = WheelAt(corner);
    if (!wheel) return;
    auto& sound = corners_[corner].spring;
    if (!sound)
        sound = {wheel->suspensionRate, wheel->bumpRate, wheel->reboundRate, wheel->bumpStopLenght,
                 wheel->damageSuspensionBounceScale};
    const Ruin& ruin = stage == Sagged ? kSagged : kCollapsed;
    wheel->suspensionRate = sound->suspensionRate * ruin.rate;
    wheel->bumpRate = sound->bumpRate * ruin.damping;
    wheel->reboundRate = sound->reboundRate * ruin.damping;
    wheel->bumpStopLenght = sound->bumpStop + ruin.bumpStop;
    wheel->damageSuspensionBounceScale = sound->bounceScale * ruin.bounce;
}

float SuspensionFailure::CornerCollapse(int corner) const {
    const int stage = latch_.StageOf(corner);
    return stage < Sagged ? 0 : stage == Sagged ? kSaggedDepth : 1;
}

void SuspensionFailure::ApplyAxleSag() {
    for (int axle = 0; axle < kAxles; axle++) {
        const float left = CornerCollapse(2 * axle), right = CornerCollapse(2 * axle + 1);
        coordinator_->SetAxleSag(Id(), axle, (right - left) * kAxleTilt, std::max(left, right));
    }
}

void SuspensionFailure::Mend() {
    for (int corner = 0; corner < kCorners; corner++) {
        Wheel* const wheel = WheelAt(corner);
        const auto& sound = corners_[corner].spring;
        if (!wheel || !sound) continue;
        wheel->suspensionRate = sound->suspensionRate;
        wheel->bumpRate = sound->bumpRate;
        wheel->reboundRate = sound->reboundRate;
        wheel->bumpStopLenght = sound->bumpStop;
        wheel->damageSuspensionBounceScale = sound->bounceScale;
    }
    corners_ = {};
    heavyUnlockTime_ = Time::Now() + kHeavyHold;
}

}  // namespace game
