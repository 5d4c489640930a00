#include "game/modes/roam/ground.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

// Above an arena lies its invisible ceiling, and zones of all kinds.
static Filter Solid() {
    static const uint32_t air = Layers::Mask({"Ignore Raycast", "LevelBounds", "TransparentFX", "NoClip", "Water", "UI",
                                              "TruckAction", "UI3D", "Shadow", "Arrow", "Push"});
    return {.layers = ~air};
}

std::optional<Ground::Spot> Ground::Below(Vec3 point, float above, float reach) {
    Hit room[12];
    for (const Hit& hit : Physics::RaycastAll({point + Vec3::Up() * above, -Vec3::Up()}, reach, room, Solid()))
        if (!hit.HitBody()) return Spot{hit.point, hit.normal};
    return {};
}

bool Ground::HasRoomAbove(Vec3 ground) {
    Hit room[8];
    for (const Hit& hit : Physics::RaycastAll({ground + Vec3::Up() * 0.5f, Vec3::Up()}, 4, room, Solid()))
        if (!hit.HitBody()) return false;
    return true;
}

static uint32_t Walls() {
    static const uint32_t walls = Layers::Mask({"Wall", "LevelBounds"});
    return walls;
}

// What lies behind a barrier cannot be driven to: the last place before it, with room for a truck.
static Vec3 BeforeWalls(Vec3 from, Vec3 to) {
    constexpr float kRoom = 5;
    const Vec3 way{to.x - from.x, 0, to.z - from.z};
    if (Length(way) < 0.1f) return to;
    const auto wall = Physics::Raycast({from + Vec3::Up() * 2, Normalise(way)}, Length(way) + kRoom, {.layers = Walls()});
    return wall && !wall->HitBody() ? from + Normalise(way) * std::max(wall->distance - kRoom, 0.f) : to;
}

Vec3 Ground::SnapToOpenGround(Vec3 wanted, Vec3 otherwise) {
    constexpr float kSteepest = 0.6f, kLift = 1.5f;
    const auto spot = Below(BeforeWalls(otherwise, wanted));
    const bool open = spot && spot->normal.y >= kSteepest && HasRoomAbove(spot->point);
    return (open ? spot->point : otherwise) + Vec3::Up() * kLift;
}

std::optional<Vec3> Ground::Random(Vec3 centre, float radius) {
    constexpr int kTries = 12;
    constexpr float kSteepest = 0.7f;
    for (int i = 0; i < kTries; i++) {
        const Vec2 offset = engine::Random::Shared().InCircle() * radius;
        const auto spot = Below(BeforeWalls(centre, centre + Vec3{offset.x, 0, offset.y}), 200, 400);
        if (spot && spot->normal.y >= kSteepest && HasRoomAbove(spot->point)) return spot->point;
    }
    return {};
}

Vec3 Ground::AwayFromWalls(Vec3 centre, float radius) {
    constexpr int kTurns = 16, kSteps = 6;
    for (int step = 0; step < kSteps; step++) {
        Vec3 push;
        for (int i = 0; i < kTurns; i++) {
            const Vec3 way = Quat::AngleAxis(float(i) * 360 / kTurns, Vec3::Up()) * Vec3::Forward();
            const auto wall = Physics::Raycast({centre + Vec3::Up() * 2, way}, radius, {.layers = Walls()});
            if (wall && !wall->HitBody()) push -= way * (radius - wall->distance);
        }
        if (Length(push) < 1) break;
        const Vec3 next = centre + push * (2.f / kTurns);
        const auto ground = Below(next);
        if (!ground) break;
        centre = ground->point;
    }
    return centre;
}

bool Ground::HasFreeView(Vec3 truck, Vec3 direction, float distance) {
    constexpr float kBehind = 1, kAside = 8;  // metres; degrees, so that no corner looks into the picture
    for (const float degrees : {-kAside, 0.f, kAside}) {
        Hit room[12];
        const Vec3 way = Quat::AngleAxis(degrees, Vec3::Up()) * direction;
        for (const Hit& hit : Physics::RaycastAll({truck, way}, distance + kBehind, room, Solid())) {
            const Body* const body = hit.HitBody();
            const bool isHill = hit.normal.y > 0.5f;  // over which the camera goes by itself
            if (!isHill && !(body && body->Get<TruckRoot>(Where::Above))) return false;
        }
    }
    return true;
}

}  // namespace game
