#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/types/type.h"
#include "game/scripting/scene/api/api.h"
#include "game/scripting/vm/budget.h"

namespace game {

using namespace engine;

namespace {

constexpr int kMaxFound = 256;
constexpr int kIgnoreRaycastLayer = 4, kAllLayers = -1, kDefaultLayers = ~kIgnoreRaycastLayer;
constexpr float kFar = 100'000;  // metres

// What a ray has met. The collider reads as null if it is none of the script's.
struct RaycastHit {
    RaycastHit() = default;
    RaycastHit(const Hit& hit) : collider(hit.collider), point(hit.point), normal(hit.normal), distance(hit.distance) {}
    static void Describe(Type<RaycastHit>& t) {
        t.Name("Engine.RaycastHit");
        t.Field("collider", &RaycastHit::collider);
        t.Field("point", &RaycastHit::point);
        t.Field("normal", &RaycastHit::normal);
        t.Field("distance", &RaycastHit::distance);
    }

    Ref<Collider> collider;
    Vec3 point, normal;
    float distance = 0;
};

// The clock alone is no limit, since it can stand still.
void Charge() { scripting::Budget::Work(4000); }

// What is not a number, or lies beyond every level, meets nothing.
bool IsSound(Vec3 v) { return std::abs(v.x) <= kFar && std::abs(v.y) <= kFar && std::abs(v.z) <= kFar; }
bool IsSound(const Ray& ray) { return IsSound(ray.origin) && IsSound(ray.direction); }
bool IsSound(const Volume& v) {
    return IsSound(v.a) && IsSound(v.b) && IsSound(v.half) && IsFinite(v.turn) && v.radius <= kFar &&
           std::min({v.half.x, v.half.y, v.half.z, v.radius}) >= 0;
}

std::vector<RaycastHit> Cast(Vec3 origin, Vec3 direction, float length, int layers, std::size_t most) {
    Charge();
    if (!IsSound(Ray{origin, direction}) || !(length > 0)) return {};
    std::vector<Hit> room(most);
    const auto hits = Physics::RaycastAll({origin, direction}, std::min(length, kFar), room, {uint32_t(layers)});
    return {hits.begin(), hits.end()};
}

std::vector<RaycastHit> Cast(const Volume& volume, Vec3 direction, float length, int layers, std::size_t most) {
    Charge();
    if (!IsSound(volume) || !IsSound(direction) || !(length > 0)) return {};
    std::vector<Hit> room(most);
    const auto hits = Physics::SweepAll(volume, direction, std::min(length, kFar), room, {uint32_t(layers)});
    return {hits.begin(), hits.end()};
}

bool First(const std::vector<RaycastHit>& hits, RaycastHit& hit) {
    hit = hits.empty() ? RaycastHit() : hits[0];
    return !hits.empty();
}

std::vector<Ref<Collider>> Overlap(const Volume& volume, int layers) {
    Charge();
    if (!IsSound(volume)) return {};
    Collider* room[kMaxFound];
    const auto found = Physics::Overlap(volume, room, {uint32_t(layers)});
    return {found.begin(), found.end()};
}

Vec3 Point(Vec3 at) { return at; }
Volume Box(Vec3 centre, Vec3 half, Quat turn) { return Volume::Box(centre, half, turn); }

struct PhysicsApi {
    // Each kind of cast takes the parameters of `shape`, then its own.
    template <auto shape, class... S>
    static void DescribeCasts(Type<PhysicsApi>& t, Literal one, Literal all, auto... names) {
        const ParameterDescription length("length", kFar), layers("layers", kDefaultLayers);
        t.Method(
             one, +[](S... s, Vec3 way, RaycastHit& hit, float length,
                      int layers) { return First(Cast(shape(s...), way, length, layers, 1), hit); })
            .Takes({names..., "direction", Out("hit"), length, layers});
        t.Method(
             one,
             +[](S... s, Vec3 way, float length, int layers) { return !Cast(shape(s...), way, length, layers, 1).empty(); })
            .Takes({names..., "direction", length, layers});
        t.Method(
             all,
             +[](S... s, Vec3 way, float length, int layers) { return Cast(shape(s...), way, length, layers, kMaxFound); })
            .Takes({names..., "direction", length, layers});
    }
    template <auto shape, class... S>
    static void DescribeOverlaps(Type<PhysicsApi>& t, Literal all, Literal any, auto... names) {
        const ParameterDescription layers("layers", kDefaultLayers);
        t.Method(all, +[](S... s, int layers) { return Overlap(shape(s...), layers); }).Takes({names..., layers});
        t.Method(any, +[](S... s, int layers) { return !Overlap(shape(s...), layers).empty(); }).Takes({names..., layers});
    }

    static void Describe(Type<PhysicsApi>& t) {
        t.Name("Engine.Physics");
        DescribeCasts<&Point, Vec3>(t, "Raycast", "RaycastAll", "origin");
        DescribeCasts<&Volume::Ball, Vec3, float>(t, "SphereCast", "SphereCastAll", "centre", "radius");
        DescribeCasts<&Volume::Capsule, Vec3, Vec3, float>(t, "CapsuleCast", "CapsuleCastAll", "a", "b", "radius");
        DescribeCasts<&Box, Vec3, Vec3, Quat>(t, "BoxCast", "BoxCastAll", "centre", "half", "rotation");
        DescribeOverlaps<&Volume::Ball, Vec3, float>(t, "OverlapSphere", "CheckSphere", "centre", "radius");
        DescribeOverlaps<&Volume::Capsule, Vec3, Vec3, float>(t, "OverlapCapsule", "CheckCapsule", "a", "b", "radius");
        DescribeOverlaps<&Box, Vec3, Vec3, Quat>(t, "OverlapBox", "CheckBox", "centre", "half", "rotation");
        t.Method(
             "Linecast", +[](Vec3 from, Vec3 to, RaycastHit& hit,
                             int layers) { return First(Cast(from, to - from, Distance(from, to), layers, 1), hit); })
            .Takes({"from", "to", Out("hit"), {"layers", kDefaultLayers}});
        t.Method("ClosestPoint", +[](Vec3 point, Collider& of) { return IsSound(point) ? of.ClosestPoint(point) : point; });
        t.Method(
             "ComputePenetration",
             +[](Collider& a, Collider& b, Vec3& wayOut) { return Physics::Overlapping(a, b, &wayOut); })
            .Takes({"a", "b", Out("wayOut")});
        t.Method("IgnoreCollision", &Physics::Ignore).Takes({"a", "b", {"ignore", true}});
        t.Method("GetIgnoreCollision", +[](Collider& a, Collider& b) { return Physics::Ignored(a, b); });
        t.Method(
            "GetIgnoreLayerCollision", +[](int a, int b) { return unsigned(a | b) < 32 && Physics::LayersIgnored(a, b); });

        t.Property("gravity", &Physics::Gravity);
        t.Field("AllLayers", &kAllLayers);
        t.Field("DefaultRaycastLayers", &kDefaultLayers);
        t.Field("IgnoreRaycastLayer", &kIgnoreRaycastLayer);
        t.Property("contactOffset", +[] { return Physics::Settings().contactOffset; });
        t.Property("bounceThreshold", +[] { return Physics::Settings().bounceThreshold; });
        t.Property("sleepThreshold", +[] { return Physics::Settings().sleepThreshold; });
    }
};

}  // namespace
}  // namespace game
