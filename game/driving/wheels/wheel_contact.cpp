// How a wheel meets the ground: its rays, what tyre and suspension answer, and the sum that pushes the truck.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/parts/tire_rates.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_telemetry.h"
#include "game/framework/events/tagged_events.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float kBareRimMaxSpin = 140, kBareRimDrag = 60;  // rad/s, rad/s²

void Wheel::OnPhysics() {
    if (!started_) return;
    BeginStep();
    DamageController* damage = carController->damageController.Get();
    if (rimRide) {
        SpinBareRim();
        if (damage) damage->WheelSample(*this);
        return;
    }

    weightTransferMultiplier_ = WeightTransfer();
    const Vec3 down = BaseDirection();
    if (networkRaycastMode) CastNetworkFan(down);
    else CastFan(down);
    tireForce = tireRays_.Held();
    suspensionForce = suspensionRays_.Held();
    if (onGroundDown) SampleGroundSurface();
    else SpinInAir();

    const Vec3 weight = body->UsesGravity() ? Physics::Gravity() * mass : Vec3();
    body->AddForceAt(weight + roadForce + tireForce + suspensionForce + LoopAssist(), modelTransform_->Position());
    if (WheelTelemetry::Active()) WheelTelemetry::Sample(*this, tireForce + suspensionForce, RestingLoad(), hits);
    if (damage) damage->WheelSample(*this);
}

void Wheel::BeginStep() {
    hitLayer.fill(0);
    if (WheelTelemetry::Active()) rayCollider_.fill({});
    hitLayerSaved_ = 0;
    onGroundDown = hasContact = contactFromCenter = false;
    hits = 0;
    tireForce = suspensionForce = roadForce = {};
    tireRays_ = suspensionRays_ = {};
    RefreshWheelCenter();
    rotationSign_ = GetTransform().EulerAngles().y == 180 ? -1.f : 1.f;
}

void Wheel::RefreshWheelCenter() {
    if (!modelTransform_) return;
    const Vec3 axle = Dot(right, right) >= 0.25f
                          ? right
                          : GetTransform().DirectionToWorld(modelTransform_->LocalRotation() * Vec3::Right());
    rightSigned_ = Normalise(axle) * sign_;
    const Vec3 up = carController ? carController->GetTransform().Up() : Vec3::Up();
    wheelCenter_ = modelTransform_->Position() + rightSigned_ * rightOffset + up * damageRaycastOffset;
}

// A raised nose loads the rear wheels, a lowered one the front wheels: from 30 degrees on, and twice at the vertical. A
// truck on its side loads the lower wheels in the same way, by half.
float Wheel::WeightTransfer() const {
    const auto beyond30 = [](float lean) { return 2 * (std::abs(lean) - 0.5f); };
    const Transform& truck = carController->GetTransform();
    const float nose = truck.Forward().y, side = truck.Right().y;

    float load = 1;
    if (isFront != (nose > 0) && beyond30(nose) >= 0) load += std::min(beyond30(nose), 1.f);
    if ((side > 0) == (sign_ < 0) && beyond30(side) >= 0) load *= 1 + 0.5f * std::min(beyond30(side), 1.f);
    return load;
}

Vec3 Wheel::BaseDirection() const {
    if (loopAssistZoneCount > 0) return -carController->GetTransform().Up();  // the road may be above it there
    if (alternatvePhysics) return GetClampedRaycastDirection();
    Vec3 ahead = carController->GetTransform().Forward() * (2 * carController->throttleSign);
    ahead.y = 0;
    return Vec3{0, -1, 0} + 0.1f * ahead + 0.05f * rightSigned_;
}

// Turns an axis towards a target by so many degrees.
static Vec3 GetClampedToEdge(Vec3 axis, Vec3 target, float degrees) {
    const Vec3 normal = Normalise(Cross(axis, target));
    return Length(normal) < 0.001f ? axis : Quat::AngleAxis(degrees, normal) * axis;
}

// Straight down, as long as the tread reaches there; else along the tyre's nearer edge.
Vec3 Wheel::GetClampedRaycastDirection() const {
    const Vec3 up = GetTransform().Up(), down{0, -1, 0};
    const float most = GetMaxAngleFromMeshBounds(), lean = Angle(up, down);
    if (lean <= most || lean >= 180 - most) return down;
    const Vec3 one = GetClampedToEdge(up, down, most), other = GetClampedToEdge(-up, down, most);
    return Angle(one, down) <= Angle(other, down) ? one : other;
}

float Wheel::GetMaxAngleFromMeshBounds() const {
    const float angle = std::atan2(tireRadius_, 0.5f * tireWidth_) / kRadians * 0.95f;
    const bool upsideDown = Dot(GetTransform().Up(), Vec3{0, -1, 0}) > 0.5f;
    return upsideDown ? std::clamp(angle, 0.f, 45.f) : std::clamp(angle, 45.f, 85.f);
}

void Wheel::RaySum::Add(Vec3 v) {
    sum += v;
    least = {std::min(least.x, v.x), std::min(least.y, v.y), std::min(least.z, v.z)};
    most = {std::max(most.x, v.x), std::max(most.y, v.y), std::max(most.z, v.z)};
}

Vec3 Wheel::RaySum::Held() const {
    return {std::clamp(sum.x, least.x, most.x), std::clamp(sum.y, least.y, most.y), std::clamp(sum.z, least.z, most.z)};
}

// Sweeps the lower half of the tyre, from behind to in front.
void Wheel::CastFan(Vec3 down) {
    const Vec3 ahead = loopAssistZoneCount > 0 ? carController->GetTransform().Forward() : flatForward_;
    for (int ray = -raysPerSide_; ray <= raysPerSide_; ray++) {
        const Vec3 end = ray < 0 ? -ahead : ahead;
        const float share = float(std::abs(ray)) / float(raysPerSide_);
        Raycast(Normalise(down + (end - down) * share), ray);
    }
}

// Down, and twice into the direction of travel.
void Wheel::CastNetworkFan(Vec3 down) {
    const int way = Dot(body->Velocity(), flatForward_) < 0 ? -1 : 1;
    const Vec3 end = flatForward_ * float(way);
    Raycast(down, 0);
    Raycast(Normalise(down + (end - down) / 3), way);
    Raycast(Normalise(down + (end - down) * (2 / 3.f)), 2 * way);
}

void Wheel::Raycast(Vec3 direction, int ray) {
    const int slot = raysPerSide_ + ray;
    direction = Normalise(direction);
    // The ray starts on the far side of the tyre, inside the truck, which it must not see.
    const auto hit = Physics::Raycast({wheelCenter_ - direction * radius, direction}, 2 * radius,
                                      {.layers = layerMask, .except = &carController->GetObject()});
    if (!hit) {
        compressionTime_[slot] = 0;
        return;
    }
    Remember(*hit, ray);
    const TireRateData& rates = TireRates::GetRates(hitDownLayer);
    const Vec3 normal = hitDownNormal;
    angleMultiplier_ = weightTransferMultiplier_ * std::abs(Dot(direction, normal));
    wheelVelo_ = body->VelocityAt(hitDownPoint);
    calcNormalVelocity_ = Dot(wheelVelo_, normal);
    compression = 2 * radius - hitDownDistance;
    LimitCompression(rates, slot);

    tireRays_.Add(TireForce(normal, rates) * angleMultiplier_);
    Vec3 push = SuspensionForce(compression, normal, rates) * angleMultiplier_;
    normalForce = normalSuspensionForce_ + normalTireForce_;
    TireDamage();
    roadForce += RoadForce(normalForce, normal) / float(raysPerSide_) * angleMultiplier_;
    push += SteepFaceForce(Length(push), normal, rates);
    suspensionRays_.Add(push);
    hits += 1;
}

void Wheel::Remember(const engine::Hit& hit, int ray) {
    onGroundDown = true;
    hitDownCollider = hit.collider;
    if (WheelTelemetry::Active()) rayCollider_[raysPerSide_ + ray] = hit.collider;
    hitDownLayer = hitLayer[raysPerSide_ + ray] = hit.collider->GetObject().Layer();
    hitDownPoint = hit.point;
    hitDownNormal = hit.normal;
    hitDownDistance = hit.distance;
    if (contactFromCenter) return;
    hasContact = true;
    contactPoint = hit.point;
    contactNormal = hit.normal;
    contactFromCenter = ray == 0;
}

// Crushes what it rolls over.
void Wheel::TireDamage() {
    constexpr uint32_t kSoft = 1u << 12 | 1u << 21 | 1u << 25;
    if (!(kSoft >> hitDownLayer & 1) || !Time::Reached(nextTireDamage_)) return;
    nextTireDamage_ = Time::Now() + 0.1;
    if (Length(body->Velocity()) > 2) SoundManager::PlayRandomMetalHitLarge(hitDownPoint);
    TaggedEvents::Invoke("FireworkTrigger", "ObjectCollision");
    auto* target = hitDownCollider->Get<DamageTarget>();
    if (!target) return;
    const Vec3 push = Vec3{0, -1, 0} + 0.05f * (GetTransform().Position() - hitDownPoint), velocity = body->Velocity();
    target->Collide(hitDownPoint, hitDownNormal, Normalise(target->GetTransform().DirectionToLocal(push)),
                    0.1f * Length(velocity), velocity, false, tireCollider.Get());
}

// Soft props give way: after a while they press the tyre in only so far.
void Wheel::LimitCompression(const TireRateData& rates, int slot) {
    if (compression > rates.maxCompression) compressionTime_[slot] += Time::Delta();
    else if (compression < rates.maxCompression) compressionTime_[slot] = 0;
    if (compressionTime_[slot] > rates.maxCompressionTime) compression = std::clamp(compression, 0.f, rates.maxCompression);
}

// The tyre's own give: the suspension's last force, filtered.
Vec3 Wheel::TireForce(Vec3 normal, const TireRateData& rates) {
    const float step = Time::Delta();
    normalVelocity_ += (normalVelocity_ - springForce_ * inverseMass_ * step) * step;
    damperForce_ = normalVelocity_ * rates.tireDamper;
    const float force = springForce_ + (springForce_ - normalVelocity_ * inverseMass_ / step) * step;
    normalTireForce_ = std::max(force, 0.f);
    return normal * normalTireForce_;
}

Vec3 Wheel::SuspensionForce(float pressed, Vec3 normal, const TireRateData& rates) {
    const float step = Time::Delta(), most = 100 * body->Mass();
    springForce_ = rates.suspensionSpring * pressed;
    float closing = -calcNormalVelocity_;
    closing += (springForce_ * inverseMass_ * step - closing) * step;
    normalVelocity_ = closing;

    damperForce_ = closing >= 0 ? rates.suspensionBumpRate * closing : damperForce_ + rates.suspensionReboundRate * closing;
    const float force = damperForce_ + springForce_ + antiRollBarForce;
    const float filtered = force + (force - closing * inverseMass_ / step) * step;
    normalSuspensionForce_ = std::clamp(filtered, 0.f, most);

    const float tooFast = std::max(closing - hardImpactSpeed, 0.f);
    const float kick = tooFast * tooFast * hardImpactBounceRate * landingKickScale;
    const float total = std::min(normalSuspensionForce_ + kick, most);
    impactKick_ = damageSuspensionBounceScale * (total - normalSuspensionForce_);
    return normal * total * damageSuspensionBounceScale;
}

// Lets a turning wheel climb the steep side of a car or a kerb: the tread kicks it up, and pulls along the face.
Vec3 Wheel::SteepFaceForce(float push, Vec3 normal, const TireRateData& rates) {
    if (faceGripMaxNormalY == 0 || (rates.faceGrip <= 0 && rates.faceKickLift <= 0)) return {};
    const float steep = 1 - std::abs(normal.y) / faceGripMaxNormalY;
    if (steep <= 0) return {};

    const float climb = std::clamp(1 - body->Velocity().y / faceMaxClimbSpeed, 0.f, 1.f);
    Vec3 force;
    if (std::abs(angularVelocity) * radius > faceKickMinTreadSpeed) {
        const float kick = climb * rates.faceKickLift * steep * impactKick_ * angleMultiplier_;
        force += ((angularVelocity < 0 ? -forwardNormal_ : forwardNormal_) - normal) * kick;
        push -= kick;
    }
    const float step = Time::Delta();
    const float approach = std::clamp(-calcNormalVelocity_ / faceGripFullApproach, 0.f, 1.f);
    const float slip = angularVelocity * radius - wheelRoadVelo;
    const float enough = std::abs(slip) / (step * (1 / body->Mass() + radius * radius * multiplytotalRotationlInertia_));
    const float grip =
        climb * approach * (slip < 0 ? -steep : steep) * std::min(std::max(push, 0.f) * rates.faceGrip, enough);
    angularVelocity -= multiplytotalRotationlInertia_ * step * radius * grip;
    return force + forwardNormal_ * grip;
}

// Looked up once for each collider; where the ground differs from point to point, it is asked in each step.
void Wheel::SampleGroundSurface() {
    const Collider* under = hitDownCollider.Get();
    if (!under) return;
    if (under != groundSurfaceCollider_.Get()) {
        groundSurfaceCollider_ = hitDownCollider;
        groundSurface_ = under->Get<ISurface>(Where::Above);
        if (!groundSurface_) groundData_ = &SurfaceLibrary::Get(SurfaceTypes::Classify(under));
    }
    if (groundSurface_) groundData_ = &groundSurface_->GetSurfaceData(hitDownPoint);
    groundWetness_ = SurfaceTypes::WetnessAt(*groundData_, hitDownPoint);
}

// What the wheel gains in spin, the truck gets the other way round: throttle lifts the nose, the brake drops it.
void Wheel::SpinInAir() {
    const float friction =
        2 * handbrakeFrictionTorque * handbrake + rollingResistanceTorque_ + driveFrictionTorque + wheelFrictionTorque;
    const float before = angularVelocity;
    SpinAgainst(driveTorque, 0, friction);
    const float gained = rotationalInertia * (angularVelocity - before);
    if (cardynamics->airborne)
        body->AddTorque(carController->GetTransform().Right() * (-cardynamics->pedalsTurn * gained), Push::Impulse);
}

void Wheel::SpinBareRim() {
    const float step = Time::Delta(), inertia = rotationalInertia + drivetrainInertia;
    if (inertia > 0) angularVelocity += driveTorque * step / inertia;
    angularVelocity = std::clamp(angularVelocity, -kBareRimMaxSpin, kBareRimMaxSpin);
    angularVelocity = MoveTowards(angularVelocity, 0, kBareRimDrag * step);
    damageDustIntensity = std::clamp((std::abs(angularVelocity) - 6) / 39, 0.f, 1.f);
}

// Keeps a truck in a loop: presses it against the track and takes off some of the slope.
Vec3 Wheel::LoopAssist() const {
    if (!onGroundDown || loopAssistZoneCount < 1) return {};
    const Vec3 up = GetTransform().Up(), gravity = Physics::Gravity(), normal = hitDownNormal;
    const float tilt = std::clamp((1 - up.y - loopAssistTiltThreshold) / (1 - loopAssistTiltThreshold), 0.f, 1.f);
    const float strength = loopAssistZoneStrength * tilt * mass;
    const Vec3 slope = gravity - normal * Dot(gravity, normal);
    return up * (strength * loopAssistAccel) - slope * (strength * loopAssistClimbFactor);
}

void Wheel::OnUpdate() {
    if (!started_) return;
    const Vec3 forward = GetTransform().Forward(), flat{forward.x, 0, forward.z};
    flatForward_ = flat * rotationSign_;
    flatRight_ = Cross(flat, Vec3::Up());
    if (!onGroundDown) return ClearInAir();

    if (compression > 0.4f && Time::Now() - lastWheelCollision_ > 2) {
        const float power = 3 * (1 - compression);
        if (DamageController* damage = carController->damageController.Get(); damage && power > 0)
            damage->WheelCollision(*this, HitLayer(), power);
        lastWheelCollision_ = Time::Now();
    }
    const float impact = Clamp01(-0.125f * body->Velocity().y);
    if (!wasOnGroundDown_ && impact > 0.6f && CanBurst()) EmitLandingDust(impact);
    wasOnGroundDown_ = true;
    slipAmount = std::abs(wheelTireVelo - wheelRoadVelo);
}

void Wheel::ClearInAir() {
    const Vec3 velocity = body->Velocity();
    const float ahead = Length(Vec2{velocity.x, velocity.z});
    if (wasOnGroundDown_ && velocity.y > 4 && ahead > 8 && CanBurst()) EmitRampOffDust(Clamp01((ahead - 8) / 12));
    wasOnGroundDown_ = false;
    compression = normalForce = fx = fy = slipRatio = slipAngle = 0;
    roadForce = tireForce = {};
    lastIndex = -1;
}

void Wheel::OnCollisionEnter(const Collision& collision) {
    if (DamageController* damage = carController ? carController->damageController.Get() : nullptr)
        damage->BodyCollision(collision);
}

}  // namespace game
