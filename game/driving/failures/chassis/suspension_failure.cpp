#include "game/driving/failures/chassis/suspension_failure.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr double kHeavyHold = 45;  // seconds
// for each stage, the share of EscalateTarget() at which it begins
static constexpr float kStressShares[] = {0.35f, 1, 1.25f};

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

float SuspensionFailure::EscalateTarget(int corner) { return 26 * corners_[corner].target() / Fragility(corner); }

void SuspensionFailure::OnSuspensionLoad(const TruckSuspensionLoad& load) {
    if (!IsCorner(load.corner)) return;
    const float overload =
        std::max({Ramp(load.compressionRatio, 0.55f, 0.95f), Ramp(load.compressionRate, 2.5f, 8),
                  Ramp(load.contactLoad, 1.75f, 4.5f), Ramp(load.jointStretch, 0.18f, 0.45f),
                  Ramp(load.jointStretchRate, 0.5f, 2.5f), Ramp(load.axleAngle, 22, 48), Ramp(JointLoad(load), 1.5f, 5)});
    Corner& corner = corners_[load.corner];
    corner.stress = std::max(corner.stress + (overload > 0 ? 10 * overload : -2) * Time::Delta(), 0.f);
    const float target = EscalateTarget(load.corner);
    if (HeavyStagesLocked()) corner.stress = std::min(corner.stress, kStressShares[0] * target);

    const int next = latch_.StageOf(load.corner) + 1;
    if (next > 2 || corner.stress < kStressShares[next] * target) return;
    RaiseStage(load.corner, next);
    if (next < 2) return;
    corner.stress = 0;
    corner.target.Forget();
}

bool SuspensionFailure::RollImpact(int corner, float power, float threshold) {
    const float chance = Ramp(power, 0.85f * Threshold(threshold), 1.15f * Threshold(threshold));
    return chance > 0 && coordinator_->RollFailureChance(Id(), corner, chance, true);
}

void SuspensionFailure::OnImpact(const TruckImpact& impact) {
    const int at = impact.wheelIndex;
    if (!IsCorner(at)) return;
    if (latch_.StageOf(at) >= 1) {
        if (RollImpact(at, impact.power, Tuned(22.f, 15.f))) RaiseStage(at, 2);
    } else if (RollImpact(at, impact.power, Tuned(18.f, 12.f))) {
        RaiseStage(at, 1);
    } else if (RollImpact(at, impact.power, Tuned(9.f, 6.f))) {
        RaiseStage(at, 0);
        Corner& corner = corners_[at];
        corner.stress += impact.power;
        const float target = EscalateTarget(at);
        if (HeavyStagesLocked()) {
            corner.stress = std::min(corner.stress, kStressShares[0] * target);
        } else if (corner.stress >= target) {
            RaiseStage(at, 1);
            corner.target.Forget();
        }
    }
}

void SuspensionFailure::RaiseStage(int corner, int stage) {
    if (HeavyStagesLocked()) stage = 0;
    if (!Raise(corner, stage) || stage < 2 || std::exchange(corners_[corner].pinRaised, true)) return;
    if (corners_[corner ^ 1].pinRaised) TryAxleOffCascade(corner / 2);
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
    if (stage >= 2) visual.SnapPin(Tuned(false, true));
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
    const float damping = stage ? 2.8f : 1.8f;
    wheel->suspensionRate = sound->suspensionRate * (stage ? 0.02f : 0.2f);
    wheel->bumpRate = sound->bumpRate * damping;
    wheel->reboundRate = sound->reboundRate * damping;
    wheel->bumpStopLenght = sound->bumpStop + (stage ? 0.18f : 0.12f);
    wheel->damageSuspensionBounceScale = sound->bounceScale * (stage ? 0 : 0.75f);
}

float SuspensionFailure::CornerCollapse(int corner) const {
    const int stage = latch_.StageOf(corner);
    return stage < 0 ? 0 : stage == 0 ? 0.8f : 1;
}

void SuspensionFailure::ApplyAxleSag() {
    for (int axle = 0; axle < kAxles; axle++) {
        const float left = CornerCollapse(2 * axle), right = CornerCollapse(2 * axle + 1);
        coordinator_->SetAxleSag(Id(), axle, (right - left) * 42, std::max(left, right));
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
