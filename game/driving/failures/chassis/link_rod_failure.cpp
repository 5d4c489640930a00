#include "game/driving/failures/chassis/link_rod_failure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/failures/wheels/dangling_wheel.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr std::string_view RodNames[LinkRodFailure::kRods] = {
    "RodFLb", "RodFRb", "RodBLb", "RodBRb", "FLR1b", "FLR2b", "FRR1b", "FRR2b", "BLR1b", "BLR2b", "BRR1b", "BRR2b"};
enum RodStage { Bent, Snapped, Shed, Flapping };

// ---- Strain

Subscription LinkRodFailure::Watch() {
    return coordinator_->suspensionLoadSampled.Add([this](const TruckSuspensionLoad& load) { OnSuspensionLoad(load); });
}

void LinkRodFailure::OnSuspensionLoad(const TruckSuspensionLoad& load) {
    if (!IsCorner(load.corner)) return;
    const float severity = std::max({Ramp(load.axleAngle, 18, 45), Ramp(load.jointStretch, 0.2f, 0.5f),
                                     Ramp(load.jointStretchRate, 0.5f, 2.5f), Ramp(JointLoad(load), 2, 6)});
    Corner& corner = corners_[load.corner];
    corner.wear = std::max(corner.wear + (severity > 0 ? severity * Fragility(load.corner) : -0.15f) * Time::Delta(), 0.f);
    if (corner.wear < 1.5f) return;
    if (corner.wornRod < 0) corner.wornRod = RodsOf(load.corner)[Random::Shared().Range(1, 3)];
    const int stage = corner.wear >= 6 ? Shed : corner.wear >= 3.5f ? Snapped : Bent;
    if (stage > latch_.StageOf(corner.wornRod)) Raise(corner.wornRod, stage);
}

void LinkRodFailure::OnImpact(const TruckImpact& impact) {
    if (impact.power <= 0) return;
    const int hit = impact.wheelIndex;
    if (IsCorner(hit)) {
        StressCorner(hit, impact.power);
        StressCorner(3 - hit, 0.4f * impact.power);  // the corner diagonally opposite
    } else {
        for (int corner = 0; corner < kCorners; corner++) StressCorner(corner, 0.7f * impact.power);
    }
    const float sideways = std::abs(Dot(impact.velocity, Truck().GetTransform().Right())) * 0.05f;
    for (int mainRod = 0; mainRod < kCorners; mainRod++) RaiseRod(mainRod, sideways, MainRodStrength());
    if (impact.landing && impact.steer > 0.3f && IsCorner(hit))
        RaiseRod(hit, impact.power * (impact.steer * 2.25f + 1.25f), Tuned<Strength>({0.9f, 1.7f}, {0.525f, 1.105f}));
    TryBlowout(impact.power);
}

void LinkRodFailure::StressCorner(int corner, float stress) {
    for (const int rod : RodsOf(corner))
        RaiseRod(rod, stress, rod == corner ? MainRodStrength() : Tuned<Strength>({1.92f, 3.8f}, {1.12f, 2.47f}));
}

void LinkRodFailure::RaiseRod(int rod, float stress, Strength strength) {
    if (stress < 0.3f * strength.bend) return;
    const float felt = stress * Fragility(rod) / rodJitter_[rod]();
    const int stage = latch_.StageOf(rod);
    if (felt < strength.bend || stage > Snapped) return;
    if (stage == Snapped) {
        if (coordinator_->RollFailureChance(Id(), rod, Tuned(0.4f, 0.6f), true)) Raise(rod, Shed);
        return;
    }
    const bool snaps = felt >= strength.snap;
    if (snaps || stage < Bent) rodJitter_[rod].Forget();
    Raise(rod, snaps ? Snapped : Bent);
}

// The heaviest hits may rip a front wheel out at once.
void LinkRodFailure::TryBlowout(float power) {
    const float threshold = Threshold(Tuned(20.f, 14.f));
    const float chance = Tuned(0.12f, 0.22f) * Ramp(power, 0.85f * threshold, 1.15f * threshold);
    for (const int rod : {0, 1})
        if (chance > 0 && latch_.StageOf(rod) < Flapping && coordinator_->RollFailureChance(Id(), rod, chance, true))
            Raise(rod, Flapping);
}

// ---- Effects

void LinkRodFailure::ApplyFailure(int param) {
    const auto [rod, stage] = Unpack(param);
    if (rod >= kRods || !latch_.TryEscalate(rod, stage)) return;
    const int corner = CornerOfRod(rod);
    const Transform& truck = Truck().GetTransform();

    std::optional<DamagedRod>& shown = rods_[rod];
    if (Transform* part = shown ? nullptr : TruckFailureUtility::FindDeep(truck, RodNames[rod])) shown.emplace(*part);
    if (shown && stage >= Snapped) shown->SnapRod(truck, coordinator_->AxleBody(corner / 2));
    if (shown && stage >= Shed) shown->ShedRod(truck);
    RecomputeSag();
    if (stage >= Flapping) FlapWheelOff(corner);
    RecomputeJudder(corner);
}

void LinkRodFailure::RecomputeSag() {
    std::array<float, kCorners> broken{}, lost{};
    for (int rod = 0; rod < kRods; rod++) {
        const int stage = latch_.StageOf(rod);
        if (rods_[rod]) broken[CornerOfRod(rod)] += stage >= Snapped ? 1 : 1 / 3.f;
        if (stage >= Shed) lost[CornerOfRod(rod)] = 1;
    }
    float lean = 0;
    for (int axle = 0; axle < kAxles; axle++) {
        const int left = 2 * axle, right = left + 1;
        const float roll = (lost[right] - lost[left]) * 42 + (broken[right] - broken[left]) * 15;
        const float drop = std::max({lost[left], lost[right], (broken[left] + broken[right]) / 6});
        coordinator_->SetAxleSag(Id(), axle, std::clamp(roll, -42.f, 42.f), drop);
        lean += (broken[right] - broken[left]) / 6;
    }
    Truck().damageCentreOfMassShift = {0.5f * std::clamp(lean, -1.f, 1.f), 0, 0};
}

void LinkRodFailure::RecomputeJudder(int corner) {
    const bool binds =
        std::ranges::any_of(RodsOf(corner), [&](int rod) { return rods_[rod] && latch_.StageOf(rod) == Bent; });
    Owned<LinkRodBindJudder>& judder = corners_[corner].judder;
    Body *const axle = coordinator_->AxleBody(corner / 2), *const chassis = Truck().chassis.Get();
    if (!binds) {
        judder = {};
    } else if (!judder && axle && chassis) {
        const Wheel* wheel = LiveWheel(corner);
        judder = axle->GetObject().Add<LinkRodBindJudder>();
        judder->Init(*axle, *chassis, wheel ? axle->GetTransform().PointToLocal(wheel->GetTransform().Position()) : Vec3());
    }
}

void LinkRodFailure::FlapWheelOff(int corner) {
    Wheel* const wheel = LiveWheel(corner);
    Owned<LinkRodWheelFlail>& flail = corners_[corner].flail;
    if (!wheel || !wheel->tireModel || flail) return;
    coordinator_->SetSteerFactor(Id(), corner, 0);
    coordinator_->SetGripFactor(Id(), corner, 0.6f);
    flail = wheel->tireModel->Add<LinkRodWheelFlail>();
    flail->Init(*wheel, SideOf(corner), Random::Shared().Range(Tuned(5.f, 3.f), Tuned(12.f, 7.f)),
                [this, corner] { corners_[corner].tornOff = TearOffDangling(*coordinator_, corner); });
}

void LinkRodFailure::Mend() {
    rods_ = {};
    corners_ = {};
    Truck().damageCentreOfMassShift = {};
}

}  // namespace game
