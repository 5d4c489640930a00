#include "game/driving/cameras/free_way.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/query.h"

using namespace engine;

namespace game {

static float FreeShare(Vec3 from, Vec3 way, float room, const Filter& solid) {
    const float length = Length(way);
    const auto hit = Physics::Sweep(Volume::Ball(from, room), way, length, solid);
    if (!hit) return 1;
    if (hit->distance > 0.01f) return hit->distance / length;
    // A ball that touches something from the start doesn't tell what stands further along, so a ray does.
    const auto wall = Physics::Raycast({from, way}, length, solid);
    return wall ? std::max(wall->distance - room, wall->distance / 2) / length : 1;
}

static float Yaw(Vec3 way) { return std::atan2(way.x, way.z) / kRadians; }

// The share of the way that the camera may have now, so that it needn't jump when a corner comes in from the side. The
// truck, and the camera's turn round it, are taken to go on as they do. What the truck backs up against doesn't count as a
// corner.
float FreeWay::SoonFree(Vec3 from, Vec3 way, float room, const Filter& solid, float seconds) const {
    constexpr float kSteps[] = {0.1f, 0.2f, 0.3f, 0.4f};  // seconds ahead
    constexpr float kComesIn = 10, kTurns = 65;  // m/s; degrees a second: in slower turns, corners make it jump little
    const float turning = DeltaAngle(Yaw(way_), Yaw(way)) / seconds, length = Length(way);
    const Vec3 across = Normalise(Cross(way, Vec3::Up())), velocity = across * (Dot(from - from_, across) / seconds);
    float share = 1;
    if (std::abs(turning) < kTurns) return share;
    for (const float soon : kSteps) {
        const Vec3 moved = velocity * soon, turned = Quat::AngleAxis(turning * soon, Vec3::Up()) * way;
        if (Physics::Raycast({from, moved}, Length(moved), solid)) break;  // the truck won't get there
        share = std::min(share, FreeShare(from + moved, turned, room, solid) + kComesIn * soon / length);
    }
    return share;
}

Vec3 FreeWay::Along(Vec3 from, Vec3 desired, float room, const Filter& solid, float seconds, float haste) {
    // Beside corners, walls stop the camera again and again. It waits, and sets off slowly, so that the picture doesn't
    // shake there.
    constexpr float kWaits = 0.25f, kSetsOff = 0.5f, kGoesOut = 0.5f;  // seconds; the last is for the whole way
    const Vec3 way = desired - from;
    float share = FreeShare(from, way, room, solid);
    if (way_ != Vec3{}) share = std::min(share, SoonFree(from, way, room, solid, seconds));
    from_ = from, way_ = way;
    sinceWall_ = share < share_ ? 0 : sinceWall_ + haste * seconds;
    const float speed = Clamp01((sinceWall_ - kWaits) / kSetsOff) / kGoesOut;
    share_ = std::min(share, share_ + speed * haste * seconds);
    return from + way * share_;
}

}  // namespace game
