#include "game/modes/roam/ground.h"

#include <algorithm>
#include <array>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

// All that is solid: not an arena's invisible ceiling, nor zones of any kind.
static Filter Solid() {
    static const uint32_t air = Layers::Mask({"Ignore Raycast", "LevelBounds", "TransparentFX", "NoClip", "Water", "UI",
                                              "TruckAction", "UI3D", "Shadow", "Arrow", "Push"});
    return {.layers = ~air};
}

// The nearest hit that is wanted. Asks again behind the last one, since a truck alone has more colliders than one query
// returns.
template <class F> static std::optional<Hit> FirstOnWay(Vec3 from, Vec3 way, float length, F isWanted) {
    constexpr float kAgain = 1e-3f;  // metres that the next query goes back, since others may be as far away as the last hit
    Hit room[12];
    for (float gone = 0; gone < length;) {
        const auto hits = Physics::RaycastAll({from + way * gone, way}, length - gone, room, Solid());
        const auto found = std::ranges::find_if(hits, isWanted);
        if (found != hits.end()) return *found;
        if (hits.size() < std::size(room)) break;
        gone += std::max(hits.back().distance - kAgain, kAgain);
    }
    return {};
}

static Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
static bool IsLevel(const Hit& hit) { return !hit.HitBody(); }
static bool IsGround(const Hit& hit) {
    static const uint32_t standing =
        Layers::Mask({"Wall", "Scenery", "SceneryMedium", "Crushable", "WheelRaycastable", "WheelRaycastableNoAxle"});
    return IsLevel(hit) && !(standing >> hit.collider->GetObject().Layer() & 1);
}

template <class F> static std::optional<Ground::Spot> FirstBelow(Vec3 point, float above, float reach, F isWanted) {
    const auto hit = FirstOnWay(point + Vec3::Up() * above, -Vec3::Up(), reach, isWanted);
    return hit ? std::optional(Ground::Spot{hit->point, hit->normal}) : std::nullopt;
}
std::optional<Ground::Spot> Ground::Below(Vec3 point, float above, float reach) {
    return FirstBelow(point, above, reach, IsGround);
}
std::optional<Ground::Spot> Ground::Under(Vec3 truck, float above, float reach) {
    return FirstBelow(truck, above, reach, IsLevel);
}

bool Ground::HasRoomAbove(Vec3 ground) { return !FirstOnWay(ground + Vec3::Up() * 0.5f, Vec3::Up(), 4, IsLevel); }

static uint32_t Walls() {
    static const uint32_t walls = Layers::Mask({"Wall", "LevelBounds"});
    return walls;
}

// The last place before a barrier, with room for a truck, since trucks can't get to what lies behind it.
static Vec3 BeforeWalls(Vec3 from, Vec3 to) {
    constexpr float kRoom = 5;
    const Vec3 way{to.x - from.x, 0, to.z - from.z};
    if (Length(way) < 0.1f) return to;
    const auto wall = Physics::Raycast({from + Vec3::Up() * 2, Normalise(way)}, Length(way) + kRoom, {.layers = Walls()});
    return wall && !wall->HitBody() ? from + Normalise(way) * std::max(wall->distance - kRoom, 0.f) : to;
}

// Whether the ground goes on around a truck. It doesn't on a container, from which it would fall.
static bool IsWide(Vec3 ground) {
    constexpr float kAround = 3, kDrop = 2.3f;  // metres; more than the steepest bank falls on that way
    return std::ranges::all_of(std::array{Vec3{1, 0, 1}, Vec3{1, 0, -1}, Vec3{-1, 0, -1}, Vec3{-1, 0, 1}}, [&](Vec3 corner) {
        const auto spot = Ground::Below(ground + Normalise(corner) * kAround);
        return spot && spot->point.y > ground.y - kDrop;
    });
}

// Whether a truck can stand there: not in a bank, against a wall or on a narrow thing. Banks of up to 35 degrees can be
// driven on.
static bool TruckFits(const Ground::Spot& spot) {
    constexpr float kSteepest = 0.82f, kRoom = 2, kOver = 0.7f;
    if (spot.normal.y < kSteepest || !Ground::HasRoomAbove(spot.point)) return false;
    Collider* room[32];
    const auto near = Physics::Overlap(Volume::Ball(spot.point + Vec3::Up() * (kRoom + kOver), kRoom), room, Solid());
    return std::ranges::all_of(near, [](const Collider* one) { return one->AttachedBody() != nullptr; }) &&
           IsWide(spot.point);
}

// Whether a truck can start there: with a bank right behind it, its camera would sit in the truck.
static bool HasRoomBehind(Vec3 place, Vec3 behind) {
    constexpr float kCamera = 9, kHeight = 2, kRises = 0.25f;
    const Vec3 way = Normalise(Normalise(behind) + Vec3::Up() * kRises);
    return !FirstOnWay(place + Vec3::Up() * kHeight, way, kCamera, IsLevel);
}

Vec3 Ground::SnapToOpenGround(Vec3 wanted, Vec3 otherwise) {
    constexpr float kLift = 1.5f, kStep = 0.15f;
    const Vec3 way = Flat(BeforeWalls(otherwise, wanted) - otherwise);
    std::optional<Vec3> cramped;
    for (float share = 1; share > 0.2f; share -= kStep) {
        const auto spot = Below(otherwise + way * share);
        if (!spot || !TruckFits(*spot)) continue;
        if (Length(way) < 1 || HasRoomBehind(spot->point, way)) return spot->point + Vec3::Up() * kLift;
        if (!cramped) cramped = spot->point;
    }
    return cramped.value_or(otherwise) + Vec3::Up() * kLift;
}

std::optional<Vec3> Ground::Random(Vec3 centre, float radius) {
    constexpr int kTries = 12;
    for (int i = 0; i < kTries; i++) {
        const Vec2 offset = engine::Random::Shared().InCircle() * radius;
        const auto spot = Below(BeforeWalls(centre, centre + Vec3{offset.x, 0, offset.y}), 200, 400);
        if (spot && TruckFits(*spot)) return spot->point;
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

// The share of 16 places around the centre on which a truck can stand, and to which it can drive.
static float Openness(Vec3 centre, float radius) {
    constexpr int kTurns = 8;
    constexpr float kSlope = 0.35f;
    int open = 0;
    for (int i = 0; i < 2 * kTurns; i++) {
        const float away = radius * (i < kTurns ? 0.35f : 0.75f);
        const Vec3 at = centre + Quat::AngleAxis(float(i) * 360 / kTurns, Vec3::Up()) * Vec3::Forward() * away;
        const auto spot = Distance(BeforeWalls(centre, at), at) < 0.1f ? Ground::Below(at) : std::nullopt;
        open += spot && std::abs(spot->point.y - centre.y) < away * kSlope && TruckFits(*spot);
    }
    return float(open) / (2 * kTurns);
}

Vec3 Ground::EventPlace(Vec3 wanted, float radius, float reach) {
    constexpr int kTurns = 8;
    // kFarCosts: openness that each metre away from the wanted place costs
    constexpr float kStep = 15, kGood = 0.8f, kFarCosts = 0.004f;
    const auto here = Below(wanted, 1);
    if (!here) return wanted;
    Vec3 best = AwayFromWalls(here->point, radius);
    float most = TruckFits({best, here->normal}) ? Openness(best, radius) : 0;
    for (float away = kStep; away <= reach && most < kGood; away += kStep)
        for (int i = 0; i < kTurns; i++) {
            const Vec3 at = here->point + Quat::AngleAxis(float(i) * 360 / kTurns, Vec3::Up()) * Vec3::Forward() * away;
            const auto spot = Distance(BeforeWalls(here->point, at), at) < 0.1f ? Below(at) : std::nullopt;
            if (!spot || !TruckFits(*spot)) continue;
            const float worth = Openness(spot->point, radius) - away * kFarCosts;
            if (worth > most) most = worth, best = spot->point;
        }
    return best;
}

bool Ground::HasRoomFor(float radius, Vec3 ground) {
    constexpr float kOver = 0.7f;
    Collider* room[32];
    const auto near = Physics::Overlap(Volume::Ball(ground + Vec3::Up() * (radius + kOver), radius), room, Solid());
    return std::ranges::all_of(near, [](const Collider* one) { return one->AttachedBody() != nullptr; });
}

Vec3 Ground::NearestWithRoomFor(float radius, Vec3 wanted) {
    constexpr int kTurns = 12;
    constexpr float kStep = 3, kReach = 36, kSlope = 0.5f;
    if (HasRoomFor(radius, wanted)) return wanted;
    for (float away = kStep; away <= kReach; away += kStep)
        for (int i = 0; i < kTurns; i++) {
            const Vec3 at = wanted + Quat::AngleAxis(float(i) * 360 / kTurns, Vec3::Up()) * Vec3::Forward() * away;
            const auto spot = Distance(BeforeWalls(wanted, at), at) < 0.1f ? Below(at) : std::nullopt;
            if (spot && std::abs(spot->point.y - wanted.y) < away * kSlope && HasRoomFor(radius, spot->point))
                return spot->point;
        }
    return wanted;
}

bool Ground::HasFreeView(Vec3 truck, Vec3 direction, float distance) {
    // metres; degrees to each side, since the corners of the picture must be free as well
    constexpr float kBehind = 1, kAside = 8;
    const auto hides = [](const Hit& hit) {
        const Body* const body = hit.HitBody();
        const bool isHill = hit.normal.y > 0.5f;  // the camera moves over hills by itself
        return !isHill && !(body && body->Get<TruckRoot>(Where::Above));
    };
    return std::ranges::none_of(std::array{-kAside, 0.f, kAside}, [&](float degrees) {
        const Vec3 way = Quat::AngleAxis(degrees, Vec3::Up()) * Normalise(direction);
        return FirstOnWay(truck, way, distance + kBehind, hides).has_value();
    });
}

}  // namespace game
