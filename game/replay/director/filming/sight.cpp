#include "game/replay/director/filming/sight.h"

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/cameras/outlook.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/util/vectors.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kBlockerRadius = 0.5f;
constexpr float kRoof = 3.2f;  // metres above a truck's place, where a camera is out of it

Filter Blockers() { return {.layers = CameraBase::BlockerMask()}; }

}  // namespace

bool Blocked(Vec3 place) {
    Collider* one[1];
    return !Physics::Overlap(Volume::Ball(place, kBlockerRadius), one, Blockers()).empty();
}

std::optional<float> Clearance(Vec3 place, float reach) {
    return Physics::Raycast({place + kUp, -kUp}, reach, Blockers()).transform([](const auto& hit) {
        return hit.distance - 1;
    });
}

float GroundBelow(Vec3 place) { return place.y - Clearance(place, 200).value_or(0); }

std::optional<float> RoomFor(Vec3 from, Vec3 way) {
    return Physics::Sweep(Volume::Ball(from, kBlockerRadius), way, Length(way), Blockers()).transform([](const auto& hit) {
        return hit.distance;
    });
}

std::optional<Vec3> FirstInSight(Vec3 from, Vec3 to) {
    return Physics::Raycast({from, to - from}, Distance(from, to), {.layers = Outlook::HidingLayers()})
        .transform([](const auto& hit) { return hit.point; });
}

std::vector<Vec3> ParkedTrucks() {
    std::vector<Vec3> places;
    for (const TruckRoot* truck : Find::All<TruckRoot>())
        if (truck->isUIPreview) places.push_back(truck->GetTransform().Position());
    // Also cars that trucks drive over, which are lower than trucks. In metres: how far the camera stays above their roofs,
    // and how high they are at least.
    constexpr float kAbove = 0.4f, kLeast = 1;
    for (const Collider* car : Find::All<Collider>())
        if (const Bounds box = car->WorldBounds();
            car->GetObject().Layer() == Layers::Index("Crushable") && box.half.y * 2 > kLeast)
            places.push_back(box.centre + kUp * (box.half.y + kAbove - kRoof));
    return places;
}

// Raises the camera above parked trucks. Each counts as a blunt cone, so that a moving camera rises gently and comes down
// gently behind it.
Vec3 OverParked(std::span<const Vec3> parked, Vec3 camera) {
    // metres around a truck's middle in which the camera stays above its roof; how steeply that height falls farther out
    constexpr float kAround = 3.3f, kSlope = 1.5f;
    for (const Vec3 truck : parked) {
        const float away = Length(RemoveY(camera - truck)) - kAround, floor = kRoof - kSlope * std::max(away, 0.f);
        if (floor > -kRoof / 2) camera.y = std::max(camera.y, truck.y + floor);
    }
    return camera;
}

}  // namespace game::directing
