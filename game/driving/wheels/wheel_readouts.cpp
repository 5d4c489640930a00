// What a wheel reports for telemetry and tuning.
#include <fmt/format.h>
#include <cmath>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

float Wheel::TelemetryHitDistance() const {
    return !contact_.onGroundDown         ? NAN
           : contact_.hitDownDistance > 0 ? contact_.hitDownDistance
                                          : Distance(contact_.centre, contact_.hitDownPoint);
}

Vec3 Wheel::TelemetryWheelVelocity() const { return body ? body->VelocityAt(contact_.centre) : contact_.groundVelocity; }

std::string Wheel::ContactDescription() const {
    const auto described = [](const Component& part) { return fmt::format("{}#{}", part.Name(), part.GetObject().Layer()); };
    if (!contact_.hitDownCollider) return "-";
    const Body* const holder = contact_.hitDownCollider->AttachedBody();
    return described(*contact_.hitDownCollider) + (holder ? "@" + described(*holder) : "");
}

float Wheel::AxleGap() const {
    return tireCollider && contact_.onGroundDown ? tireCollider->WorldBounds().Min().y - contact_.hitDownPoint.y : NAN;
}

int Wheel::AxleGroundOverlap() const {
    if (!tireCollider) return 0;
    const Transform& place = tireCollider->GetTransform();
    const Vec3 axes[] = {place.Right(), place.Up(), place.Forward()};
    const Vec3 centre = place.PointToWorld(tireCollider->Centre());
    const Vec3 half = axes[tireCollider->Direction()] * std::max(tireCollider->Height() / 2 - tireCollider->Radius(), 0.f);
    const Volume capsule =
        Volume::Capsule(centre + half, centre - half, tireCollider->Radius() * std::abs(place.WorldScale().y));
    Collider* found[8];
    return int(Physics::Overlap(capsule, found, {.layers = layerMask}).size());
}

}  // namespace game
