// What the failure modules get to know of a truck: they never read its physics themselves.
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
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

static constexpr double kStrikeInterval = 0.12;  // seconds, for each tyre and each axle

static float Growth(float now, float before) { return std::max(0.f, (now - before) / std::max(Time::Delta(), 1e-4f)); }

// ---- Samples

void DamageController::WheelSample(Wheel& wheel) {
    const auto found = std::ranges::find(wheels, &wheel, &Ref<Wheel>::Get);
    const auto corner = int(found - wheels.begin());
    if (found != wheels.end() && corner < int(_samples.size())) {
        FlutterFromSample(wheel, corner);
        if (Enabled() && carController) SuspensionLoadSampled.Raise(ReadSuspensionLoad(wheel, corner));
    }
    if (Enabled()) WheelSampled.Raise(wheel);
}

// Hard landings and slams rattle the bodywork.
void DamageController::FlutterFromSample(const Wheel& wheel, int corner) {
    CornerSample& last = _samples[std::size_t(corner)];
    if (wheel.onGroundDown && last.grounded) {
        const float rate = Growth(wheel.compression, last.compression);
        if (rate > 1) RattleBody(std::clamp((rate - 3) * 0.04f, 0.05f, 0.3f));
    } else if (wheel.onGroundDown && wheel.body) {
        const float speed = -Dot(wheel.body->VelocityAt(wheel.hitDownPoint), wheel.hitDownNormal);
        if (speed >= 0.6f) RattleBody(std::clamp((speed - 2) * 0.06f, 0.05f, 0.5f));
    }
    last.grounded = wheel.onGroundDown;
    last.compression = wheel.compression;
}

TruckSuspensionLoad DamageController::ReadSuspensionLoad(Wheel& wheel, int corner) {
    TruckSuspensionLoad load{.wheel = &wheel, .corner = corner, .compression = std::max(wheel.compression, 0.f)};
    load.compressionRatio = load.compression / std::max(wheel.radius, 0.05f);
    if (wheel.onGroundDown) load.contactLoad = std::max(wheel.CompressionLoad(), 0.f);

    const int axle = corner / 2;
    if (const ConfigurableJoint* joint = AxleJoint(axle)) {
        if (joint->Connected()) load.jointStretch = Distance(joint->WorldAnchor(), joint->WorldConnectedAnchor());
        load.jointForce = joint->Force();
    }
    if (const Body* body = AxleBody(axle); body && carController->chassis) {
        const Quat turn = Inverse(carController->chassis->GetTransform().Rotation()) * body->GetTransform().Rotation();
        auto& rest = _axleRestRelative[std::size_t(axle)];
        if (!rest) rest = turn;
        load.axleAngle = Angle(*rest, turn);
    }

    auto& before = _samples[std::size_t(corner)].load;
    if (before) {
        load.compressionRate = Growth(load.compression, before->compression);
        load.jointStretchRate = Growth(load.jointStretch, before->jointStretch);
    }
    before = load;
    return load;
}

void DamageController::DriveSample(float rpmShare, float torque) {
    _lastRpmNorm = rpmShare;
    _lastDriveLoad = Clamp01((std::abs(torque) - 20) / 160);
    if (Enabled()) DriveSampled.Raise(rpmShare, torque);
}

// ---- Tyres and axles that hit something

void DamageController::OnWheelPartCollisionEnter(const Collision& collision) {
    if (!Enabled() || !carController || collision.points.empty()) return;
    const auto hit = std::ranges::find_if(wheels, [&](const Ref<Wheel>& wheel) {
        return wheel && !wheel->broken && wheel->tireCollider.Get() == &collision.own;
    });
    const auto corner = int(hit - wheels.begin());
    if (hit == wheels.end() || corner >= int(_nextWheelColliderHit.size())) return;
    const Wheel& wheel = **hit;
    const Vec3 velocity = collision.relativeVelocity, point = collision.points[0].point;
    const float speed = std::max(std::abs(Dot(velocity, collision.points[0].normal)), 0.5f * Length(velocity));
    if (speed <= 1) return;
    const float power = speed * 0.08f;

    const Layers& layers = Layers::Instance();
    const int layer = collision.other.GetObject().Layer();
    const Vec3 centre = wheel.GetTransform().Position();
    const Vec3 right = carController->GetTransform().Right();
    const Vec3 inwards = Dot(right, carController->GetTransform().Position() - centre) < 0 ? -right : right;
    const bool onTyre = Dot(inwards, point - centre) <= std::max(0.65f * wheel.width, 0.35f);
    if (!onTyre) {
        if ((layers.ground | layers.wall | engine::Layers::Mask({"Backflip"})) >> layer & 1)
            AxleColliderCollision(corner / 2, corner, layer, power, point, velocity, &collision);
        return;
    }
    double& next = _nextWheelColliderHit[std::size_t(corner)];
    if (!(layers.wall >> layer & 1) || !Time::Reached(next)) return;
    next = Time::Now() + kStrikeInterval;
    WheelCollision(wheel, layer, power, point, velocity, &collision);
}

void DamageController::AxleColliderCollision(int axle, int corner, int layer, float power, Vec3 point, Vec3 velocity,
                                             const Collision* collision) {
    if (axle < 0 || axle > 1 || !Time::Reached(_nextAxleColliderHit[std::size_t(axle)])) return;
    _nextAxleColliderHit[std::size_t(axle)] = Time::Now() + kStrikeInterval;

    TruckImpact impact = ImpactOnWheel(corner, layer, power, point, velocity, collision);
    impact.axleStrike = true;
    impact.axleIndex = axle;
    hardDriving.AddImpact(impact.power);
    using enum TruckFailureId;
    Strain({Suspension, LinkRod, AxleBend, Differential, ChassisTwist, AxleOff}, impact);
}

// ---- Grip and steering lock

float DamageController::Weakened::With(TruckFailureId id, float factor) {
    factors[id] = factor;
    float value = original;
    for (const auto& [kind, each] : factors) value *= each;
    return value;
}

void DamageController::SetGripFactor(TruckFailureId id, int corner, float factor) {
    if (Wheel* wheel = WheelAt(corner))
        wheel->gripMaterial = _grip.insert({corner, {wheel->gripMaterial, {}}}).first->second.With(id, factor);
}

void DamageController::SetSteerFactor(TruckFailureId id, int corner, float factor) {
    if (Wheel* wheel = WheelAt(corner))
        wheel->maxSteeringAngle =
            _steeringLock.insert({corner, {wheel->maxSteeringAngle, {}}}).first->second.With(id, factor);
}

void DamageController::RestoreGripAndSteering() {
    for (const auto& [corner, grip] : std::exchange(_grip, {}))
        if (Wheel* wheel = WheelAt(corner)) wheel->gripMaterial = grip.original;
    for (const auto& [corner, lock] : std::exchange(_steeringLock, {}))
        if (Wheel* wheel = WheelAt(corner)) wheel->maxSteeringAngle = lock.original;
}

}  // namespace game
