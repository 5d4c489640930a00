#include "game/driving/cameras/outlook.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"

using namespace engine;

namespace game {

static constexpr float kLook = 0.2f;  // seconds from one look to the next

uint32_t Outlook::HidingLayers() { return CameraBase::BlockerMask() | Layers::Mask({"Default", "Backflip"}); }

// Predicts where the truck will be: along its present bend and through the air, but not through walls.
Outlook::Outlook(const Transform& truck) : turn_(truck.Rotation()) {
    constexpr float kGravity = 9.81f, kStands = 1.2f, kFarthestFall = 40, kSharpest = 1.5f;  // m/s², metres, metres, rad/s
    constexpr float kSteep = 0.6f, kBumper = 3;  // trucks drive up what has a normal with at least this y; metres
    places_.fill(truck.Position());
    const Body* const body = truck.Get<Body>(Where::Above);
    if (!body) return;
    const Filter solid{.layers = CameraBase::BlockerMask()};
    const Vec3 velocity = body->Velocity(), from = truck.Position() + Vec3::Up();
    const float bend = std::clamp(body->Spin().y, -kSharpest, kSharpest);
    const auto ground = Physics::Raycast({from, {0, -1, 0}}, kFarthestFall, solid);
    const float fall = ground ? std::max(ground->distance - 1 - kStands, 0.f) : kFarthestFall;
    const Vec3 ahead = velocity * Vec3{1, 0, 1} * (kLook * (kLooks - 1));
    const auto wall = Physics::Raycast({from, ahead}, Length(ahead), solid);
    const float room = wall && wall->normal.y < kSteep ? std::max(wall->distance - kBumper, 0.f) : kInfinity;
    for (int look = 1; look < kLooks; look++) {
        const float later = kLook * float(look);
        Vec3 moved = Quat::AngleAxis(bend * later / 2 / kRadians, Vec3::Up()) * (velocity * Vec3{1, 0, 1}) * later;
        if (const float way = Length(moved); way > room) moved = moved * (room / way);
        moved.y = std::max(velocity.y * later - kGravity / 2 * later * later, -fall);
        places_[std::size_t(look)] += moved;
    }
}

static bool InSolid(Vec3 eye) {
    constexpr float kRoom = 0.3f;  // metres
    Collider* one[1];
    const uint32_t solid = CameraBase::BlockerMask() | Layers::Mask({"Crushable"});
    return !Physics::Overlap(Volume::Ball(eye, kRoom), one, {.layers = solid}).empty();
}

bool Outlook::Sees(Vec3 eye, int look) const {
    constexpr Vec3 kPoints[] = {{0, 1.6f, 0}, {1.2f, 0, 2.2f}, {-1.2f, 0, 2.2f}, {1.2f, 0, -2.2f}, {-1.2f, 0, -2.2f}};
    constexpr float kClose = 0.5f;  // metres before the point, where the truck touches things
    constexpr int kMostHidden = 1;
    constexpr float kTruck = 3;  // metres from its middle: nearer, it may drive into the camera
    if (Distance(places_[std::size_t(look)], eye) < kTruck) return false;
    const Filter hiding{.layers = HidingLayers() | Layers::Mask({"Crushable"})};
    int hidden = 0;
    for (const Vec3 point : kPoints) {
        const Vec3 way = places_[std::size_t(look)] + turn_ * point - eye;
        hidden += Physics::Raycast({eye, way}, std::max(Length(way) - kClose, 0.f), hiding).has_value();
        if (hidden > kMostHidden) return false;
    }
    return true;
}

// A truck that comes closer than this to the camera's stand passes by too quickly, wherever it turns next.
bool Outlook::SeesFrom(Vec3 stand, int look) const {
    constexpr float kNear = 7;  // metres
    return Distance(places_[std::size_t(look)], stand) > kNear && Sees(stand, look);
}

float Outlook::From(Vec3 eye) const {
    if (InSolid(eye)) return 0;
    int seen = 0;
    for (int look = 0; look < kLooks; look++) {
        const Vec3 now = places_[std::size_t(look)] - eye, before = places_[std::size_t(std::max(look - 1, 0))] - eye;
        seen += Angle(now, before) <= kQuickest * kLook && SeesFrom(eye, look);
    }
    return float(seen) / kLooks;
}

float Outlook::Along(Vec3 offset) const {
    int seen = 0;
    for (int look = 0; look < kLooks; look++) seen += SeesAlong(offset, look);
    return float(seen) / kLooks;
}

bool Outlook::SeesAlong(Vec3 offset, int look) const {
    const Vec3 eye = places_[std::size_t(look)] + offset;
    return !InSolid(eye) && Sees(eye, look);
}

bool Outlook::Loses(Vec3 eye) const { return !SeesFrom(eye, 1) && (!SeesFrom(eye, 0) || !SeesFrom(eye, 2)); }
bool Outlook::LosesAlong(Vec3 offset) const {
    return !SeesAlong(offset, 1) && (!SeesAlong(offset, 0) || !SeesAlong(offset, 2));
}

}  // namespace game
