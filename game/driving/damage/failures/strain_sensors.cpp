#include "game/driving/damage/failures/strain_sensors.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

static float Growth(float now, float before) { return std::max(0.f, (now - before) / std::max(Time::Delta(), 1e-4f)); }

// ---- Samples

void StrainSensors::SampleWheel(Wheel& wheel) {
    const auto found = std::ranges::find(truck_.wheels, &wheel, &Ref<Wheel>::Get);
    const auto corner = int(found - truck_.wheels.begin());
    if (found != truck_.wheels.end() && corner < int(samples_.size())) {
        FlutterFromSample(wheel, corner);
        if (truck_.Enabled() && truck_.carController) truck_.suspensionLoadSampled.Raise(ReadSuspensionLoad(wheel, corner));
    }
    if (truck_.Enabled()) truck_.wheelSampled.Raise(wheel);
}

// Hard landings and slams rattle the bodywork.
void StrainSensors::FlutterFromSample(const Wheel& wheel, int corner) {
    CornerSample& last = samples_[std::size_t(corner)];
    if (wheel.contact.onGroundDown && last.grounded) {
        const float rate = Growth(wheel.contact.compression, last.compression);
        if (rate > 1) truck_.RattleBody(std::clamp((rate - 3) * 0.04f, 0.05f, 0.3f));
    } else if (wheel.contact.onGroundDown && wheel.body) {
        const float speed = -Dot(wheel.body->VelocityAt(wheel.contact.hitDownPoint), wheel.contact.hitDownNormal);
        if (speed >= 0.6f) truck_.RattleBody(std::clamp((speed - 2) * 0.06f, 0.05f, 0.5f));
    }
    last.grounded = wheel.contact.onGroundDown;
    last.compression = wheel.contact.compression;
}

TruckSuspensionLoad StrainSensors::ReadSuspensionLoad(Wheel& wheel, int corner) {
    TruckSuspensionLoad load{.wheel = &wheel, .corner = corner, .compression = std::max(wheel.contact.compression, 0.f)};
    load.compressionRatio = load.compression / std::max(wheel.radius, 0.05f);
    if (wheel.contact.onGroundDown) load.contactLoad = std::max(wheel.CompressionLoad(), 0.f);

    const int axle = corner / 2;
    if (const ConfigurableJoint* joint = truck_.AxleJoint(axle)) {
        if (joint->Connected()) load.jointStretch = Distance(joint->WorldAnchor(), joint->WorldConnectedAnchor());
        load.jointForce = joint->Force();
    }
    if (const Body* body = truck_.AxleBody(axle); body && truck_.carController->chassis) {
        const Quat turn =
            Inverse(truck_.carController->chassis->GetTransform().Rotation()) * body->GetTransform().Rotation();
        auto& rest = axleRestRelative_[std::size_t(axle)];
        if (!rest) rest = turn;
        load.axleAngle = Angle(*rest, turn);
    }

    auto& before = samples_[std::size_t(corner)].load;
    if (before) {
        load.compressionRate = Growth(load.compression, before->compression);
        load.jointStretchRate = Growth(load.jointStretch, before->jointStretch);
    }
    before = load;
    return load;
}

void StrainSensors::SampleDrive(float rpmShare, float torque) {
    lastRpmNorm_ = rpmShare;
    lastDriveLoad_ = Clamp01((std::abs(torque) - 20) / 160);
    if (truck_.Enabled()) truck_.driveSampled.Raise(rpmShare, torque);
}

void StrainSensors::Sample() {
    const bool airborne = std::ranges::none_of(
        truck_.wheels, [](const Ref<Wheel>& wheel) { return wheel && !wheel->broken && wheel->contact.onGroundDown; });
    const Vec3 velocity = truck_.carController->back->Velocity();
    TrackFlight(airborne, velocity);
    board_.Drive({.airborne = airborne,
                  .speed = Length(velocity),
                  .sideways = std::abs(Dot(velocity, truck_.GetTransform().Right())),
                  .rpmShare = lastRpmNorm_,
                  .load = lastDriveLoad_});
}

// ---- Grip and steering lock

float StrainSensors::Weakened::With(TruckFailureId id, float factor) {
    factors[id] = factor;
    float value = original;
    for (const auto& [kind, each] : factors) value *= each;
    return value;
}

void StrainSensors::SetGripFactor(TruckFailureId id, int corner, float factor) {
    if (Wheel* wheel = truck_.WheelAt(corner))
        wheel->gripMaterial = grip_.insert({corner, {wheel->gripMaterial, {}}}).first->second.With(id, factor);
}

void StrainSensors::SetSteerFactor(TruckFailureId id, int corner, float factor) {
    if (Wheel* wheel = truck_.WheelAt(corner))
        wheel->maxSteeringAngle =
            steeringLock_.insert({corner, {wheel->maxSteeringAngle, {}}}).first->second.With(id, factor);
}

void StrainSensors::Reset() {
    lastDriveLoad_ = 0;
    for (const auto& [corner, grip] : std::exchange(grip_, {}))
        if (Wheel* wheel = truck_.WheelAt(corner)) wheel->gripMaterial = grip.original;
    for (const auto& [corner, lock] : std::exchange(steeringLock_, {}))
        if (Wheel* wheel = truck_.WheelAt(corner)) wheel->maxSteeringAngle = lock.original;
}

}  // namespace game
