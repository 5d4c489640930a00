#include "game/driving/failures/power/driveshaft_failure.h"

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/power/driveshaft_components.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kDriven = 35;  // N m: less does no harm

// ---- Strain

Subscription DriveshaftFailure::Watch() {
    return coordinator_->driveSampled.Add([this](float, float torque) { OnDriveSampled(torque); });
}

void DriveshaftFailure::OnDriveSampled(float torque) {
    const float before = std::exchange(lastTorque_, torque);
    const bool driven = std::abs(torque) > kDriven, reversal = driven && std::abs(before) > kDriven && before * torque < 0;
    for (int axle = 0; axle < kAxles; axle++)
        if (latch_.StageOf(axle) < 1) UpdateAxle(axle, driven, reversal);
}

void DriveshaftFailure::UpdateAxle(int axle, bool driven, bool reversal) {
    const float speed = Truck().back ? Length(Truck().back->Velocity()) : 0, gate = Tuned(6.f, 4.f);
    float overspin = 0;  // m/s
    bool airborne = false, grounded = false;
    for (const int corner : {2 * axle, 2 * axle + 1})
        if (const Wheel* wheel = LiveWheel(corner)) {
            overspin = std::max(overspin, std::abs(wheel->angularVelocity) * wheel->radius - speed);
            (wheel->contact.onGroundDown ? grounded : airborne) = true;
        }
    if (!airborne && !grounded) return;

    Shaft& shaft = shafts_[axle];
    const bool lands = std::exchange(shaft.wasFullyAirborne, !grounded) && grounded;
    float strain = reversal ? 2 : 0;
    if (driven) strain += ((airborne ? 1.8f : 0) + 1.5f * Ramp(overspin, gate, 2 * gate)) * Time::Delta();
    if (driven && lands) strain += 4 * (1 + Ramp(overspin, 0, gate));
    const float fragility = Fragility(axle);
    shaft.stress = std::max(shaft.stress + (strain > 0 ? strain * fragility : -0.5f * Time::Delta()), 0.f);

    const float felt = shaft.stress / shaft.jitter();
    const bool snaps = felt >= Tuned(4.5f, 3.f);
    if (felt < Tuned(2.f, 1.2f)) return;
    if (snaps || !latch_.Has(axle)) shaft.jitter.Forget();
    Raise(axle, snaps);
}

// ---- Effects

Transform* DriveshaftFailure::ResolveShaft(int axle) const {
    return TruckFailureUtility::FindDeep(Truck().GetTransform(), axle ? "AxelBb" : "AxelFb");
}

void DriveshaftFailure::Prewarm() {
    for (int axle = 0; axle < kAxles; axle++) {
        const Transform* part = ResolveShaft(axle);
        if (const MeshFilter* filter = part ? part->Get<MeshFilter>() : nullptr; filter && filter->SharedMesh())
            Physics::Bake(filter->SharedMesh(), true).Forget();
    }
}

void DriveshaftFailure::ApplyFailure(int param) {
    const auto [axle, stage] = Unpack(param);
    if (!IsAxle(axle) || latch_.StageOf(axle) >= 1 || !latch_.TryEscalate(axle, stage)) return;
    Owned<SceneObject>& shudder = shafts_[axle].shudder;
    Transform* const part = ResolveShaft(axle);
    if (stage == 0) {
        if (!part) return;
        shudder = SceneObject::Create("DriveshaftShudder", part);
        shudder->Add<DriveshaftShudder>().Init(*part, Truck(), axle);
        return;
    }
    shudder = {};
    if (part) SnapShaftOff(axle, *part);
    ApplyDriveCut(axle);
}

void DriveshaftFailure::SnapShaftOff(int axle, Transform& part) {
    Shaft& shaft = shafts_[axle];
    const Transform& truck = Truck().GetTransform();
    const float rear = axle ? 1.f : -1.f;
    shaft.clone = TruckFailureUtility::CopyInPlace(part, "_break");
    shaft.hidden = Deactivate(part.GetObject());
    const Vec3 away = -3 * truck.Up() + 1.5f * rear * truck.Right() + Random::Shared().InSphere();
    BreakawayPart::FallOff(shaft.clone->GetTransform(), 6 * away, 6, 12);
    ScrapeFX::Sparks(part.Position(), {0, -1, 0}, 4.5f);
    if (Body* body = coordinator_->AxleBody(axle)) body->AddTorque(truck.Forward() * (-1.2f * rear), Push::Velocity);

    shaft.grind = SceneObject::Create("DriveshaftGrind", part.Parent());
    shaft.grind->GetTransform().SetLocalPosition(part.LocalPosition());
    shaft.grind->Add<DriveshaftGrind>().Init(Truck());
}

void DriveshaftFailure::ApplyDriveCut(int axle) {
    Drivetrain* const drive = Drive();
    if (!drive) return;
    const int other = 1 - axle;
    const bool last = drive->DriveIsCut(other, DriveCut::ShaftSnapped) || drive->DriveIsCut(other, DriveCut::AxleOff);
    if (last) {
        (axle ? drive->driveRearScale : drive->driveFrontScale) = 0.4f;
    } else {
        drive->CutDrive(axle, DriveCut::ShaftSnapped, true);
        (other ? drive->driveRearScale : drive->driveFrontScale) = 1.6f;
    }
}

void DriveshaftFailure::Mend() {
    shafts_ = {};
    lastTorque_ = 0;
    Drivetrain* const drive = Drive();
    if (!drive) return;
    for (int axle = 0; axle < kAxles; axle++) drive->CutDrive(axle, DriveCut::ShaftSnapped, false);
    drive->driveFrontScale = drive->driveRearScale = 1;
}

}  // namespace game
