#include "game/driving/wheels/ground_rays.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/surfaces/layered_ground.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_telemetry.h"

using namespace engine;

namespace game {

GroundRays::GroundRays(Wheel& wheel, WheelContact& contact) : wheel_(wheel), contact_(contact) {}

void GroundRays::Begin() {
    contact_.hitLayer.fill(0);
    if (WheelTelemetry::Active()) rayCollider_.fill({});
    contact_.onGroundDown = contact_.hasContact = contact_.contactFromCenter = false;
    contact_.hits = 0;
}

std::span<const GroundRays::Ray> GroundRays::Fan() {
    size_ = 0;
    const Vec3 down = BaseDirection();
    if (wheel_.networkRaycastMode) SweepAhead(down);
    else Sweep(down);
    return {fan_.data(), std::size_t(size_)};
}

Vec3 GroundRays::BaseDirection() const {
    // In a loop, the road may be above the wheel
    if (wheel_.loopAssistZoneCount > 0) return -wheel_.carController->GetTransform().Up();
    // Each ray that meets the ground brings grip. On flat ground a second one does only if the fan leans in the direction of
    // travel.
    Vec3 ahead = wheel_.carController->GetTransform().Forward() * (2 * wheel_.carController->throttleSign);
    ahead.y = 0;
    const Vec3 down = wheel_.alternativePhysics ? GetClampedRaycastDirection() : Vec3{0, -1, 0} + 0.05f * contact_.outward;
    return down + 0.1f * ahead;
}

// Turns an axis towards a target by so many degrees.
static Vec3 GetClampedToEdge(Vec3 axis, Vec3 target, float degrees) {
    const Vec3 normal = Normalise(Cross(axis, target));
    return Length(normal) < 0.001f ? axis : Quat::AngleAxis(degrees, normal) * axis;
}

// Looks straight down, as long as the tread reaches there; else along the tyre's nearer edge.
Vec3 GroundRays::GetClampedRaycastDirection() const {
    const Vec3 up = wheel_.GetTransform().Up(), down{0, -1, 0};
    const float most = GetMaxAngleFromMeshBounds(), lean = Angle(up, down);
    if (lean <= most || lean >= 180 - most) return down;
    const Vec3 one = GetClampedToEdge(up, down, most), other = GetClampedToEdge(-up, down, most);
    return Angle(one, down) <= Angle(other, down) ? one : other;
}

float GroundRays::GetMaxAngleFromMeshBounds() const {
    const float angle = std::atan2(wheel_.shape->MeshRadius(), 0.5f * wheel_.shape->MeshWidth()) / kRadians * 0.95f;
    const bool upsideDown = Dot(wheel_.GetTransform().Up(), Vec3{0, -1, 0}) > 0.5f;
    return upsideDown ? std::clamp(angle, 0.f, 45.f) : std::clamp(angle, 45.f, 85.f);
}

// Sweeps the lower half of the tyre, from behind to in front.
void GroundRays::Sweep(Vec3 down) {
    const Vec3 ahead =
        wheel_.loopAssistZoneCount > 0 ? wheel_.carController->GetTransform().Forward() : contact_.flatForward;
    for (int ray = -kPerSide; ray <= kPerSide; ray++) {
        const Vec3 end = ray < 0 ? -ahead : ahead;
        const float share = float(std::abs(ray)) / float(kPerSide);
        Add(Normalise(down + (end - down) * share), ray);
    }
}

// Casts one ray down, and two more towards the direction of travel.
void GroundRays::SweepAhead(Vec3 down) {
    const int way = Dot(wheel_.body->Velocity(), contact_.flatForward) < 0 ? -1 : 1;
    const Vec3 end = contact_.flatForward * float(way);
    Add(down, 0);
    Add(Normalise(down + (end - down) / 3), way);
    Add(Normalise(down + (end - down) * (2 / 3.f)), 2 * way);
}

void GroundRays::Add(Vec3 way, int ray) { fan_[size_++] = {Normalise(way), ray, kPerSide + ray}; }

// The fan is flat, so the box around it holds far less than that around the tyre.
void GroundRays::Look() {
    Vec3 reach;
    for (const Ray& ray : std::span(fan_).first(std::size_t(size_))) {
        const Vec3 end = ray.direction * wheel_.radius;
        reach = {std::max(reach.x, std::abs(end.x)), std::max(reach.y, std::abs(end.y)), std::max(reach.z, std::abs(end.z))};
    }
    near_.Look({contact_.centre, reach}, {.layers = wheel_.layerMask, .except = &wheel_.carController->GetObject()});
}

bool GroundRays::Cast(const Ray& ray) {
    // The ray starts on the far side of the tyre, inside the truck, which it must not see.
    const auto hit = near_.Raycast({contact_.centre - ray.direction * wheel_.radius, ray.direction}, 2 * wheel_.radius);
    if (hit) Remember(*hit, ray);
    return hit.has_value();
}

void GroundRays::Remember(const Hit& hit, const Ray& ray) {
    last_ = hit;
    contact_.onGroundDown = true;
    contact_.hitDownCollider = hit.collider;
    if (WheelTelemetry::Active()) rayCollider_[ray.slot] = hit.collider;
    contact_.hitDownLayer = contact_.hitLayer[ray.slot] = hit.collider->GetObject().Layer();
    contact_.hitDownPoint = hit.point;
    contact_.hitDownNormal = hit.normal;
    contact_.hitDownDistance = hit.distance;
    if (contact_.contactFromCenter) return;
    contact_.hasContact = true;
    contact_.contactPoint = hit.point;
    contact_.contactNormal = hit.normal;
    contact_.contactFromCenter = ray.number == 0;
}

void GroundRays::SampleSurface(const Hit& hit) {
    last_ = hit;
    contact_.hitDownCollider = hit.collider;
    contact_.hitDownPoint = hit.point;
    SampleSurface();
}

// A surface is looked up once for each collider; where the ground differs from point to point, it is asked in each step.
void GroundRays::SampleSurface() {
    const Collider* under = contact_.hitDownCollider.Get();
    if (!under) return;
    if (under != asked_.Get() || marker_.IsDestroyed()) {
        asked_ = contact_.hitDownCollider;
        surface_ = under->Get<ISurface>(Where::Above);
        layers_ = dynamic_cast<const LayeredGround*>(surface_);
        marker_ = ObjectRef(dynamic_cast<const Object*>(surface_));
        if (!surface_) data_ = SurfaceLibrary::Get(SurfaceTypes::Classify(under));
    }
    if (layers_) data_ = layers_->SurfaceAt(last_);
    else if (surface_) data_ = surface_->GetSurfaceData(last_.point);
    wetness_ = SurfaceTypes::WetnessAt(data_, contact_.hitDownPoint);
}

std::string GroundRays::RayColliderSummary() const {
    const auto name = [](const Ref<Collider>& hit) { return hit ? hit->Name() : "-"; };
    return fmt::to_string(fmt::join(rayCollider_ | std::views::transform(name), "|"));
}

std::string GroundRays::RayLayerSummary() const {
    const auto number = [](int layer) { return layer ? std::to_string(layer) : "-"; };
    return fmt::to_string(fmt::join(contact_.hitLayer | std::views::transform(number), "|"));
}

}  // namespace game
