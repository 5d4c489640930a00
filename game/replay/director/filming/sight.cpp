#include "game/replay/director/filming/sight.h"

#include "engine/physics/query.h"
#include "game/driving/cameras/camera_look_at.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kBlockerRadius = 0.5f;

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
    return Physics::Raycast({from, to - from}, Distance(from, to), {.layers = CameraLookAt::SightMask()})
        .transform([](const auto& hit) { return hit.point; });
}

}  // namespace game::directing
