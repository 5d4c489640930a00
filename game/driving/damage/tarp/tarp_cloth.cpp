#include "game/driving/damage/tarp/tarp_cloth.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {
namespace {

// Each of these takes a point relative to the middle of its shape. No result: the point lies outside.
std::optional<Vec3> PushOutOfBox(Vec3 p, Vec3 half) {
    const Vec3 depth = half - Vec3{std::abs(p.x), std::abs(p.y), std::abs(p.z)};
    if (std::min({depth.x, depth.y, depth.z}) <= 0) return {};
    const auto axis = depth.y <= depth.x && depth.y <= depth.z ? &Vec3::y : depth.x <= depth.z ? &Vec3::x : &Vec3::z;
    p.*axis = p.*axis >= 0 ? half.*axis : -(half.*axis);
    return p;
}

std::optional<Vec3> PushOutOfSphere(Vec3 p, float radius, Vec3 otherwise = Vec3::Up()) {
    if (Length(p) >= radius) return {};
    return (Length(p) > 1e-6f ? p / Length(p) : otherwise) * radius;
}

std::optional<Vec3> PushOutOfCapsule(Vec3 p, const CapsuleCollider& capsule) {
    const Vec3 axis = std::array{Vec3::Right(), Vec3::Up(), Vec3::Forward()}[std::size_t(capsule.Direction())];
    const float half = std::max(capsule.Height() / 2 - capsule.Radius(), 0.f);
    const Vec3 nearest = axis * std::clamp(Dot(p, axis), -half, half);
    const auto out = PushOutOfSphere(p - nearest, capsule.Radius(), axis.y ? Vec3::Forward() : Vec3::Up());
    return out ? std::optional(nearest + *out) : std::nullopt;
}

Vec3 PushOutOfCollider(const Collider& collider, Vec3 point) {
    const Transform& place = collider.GetTransform();
    const auto push = [&](Vec3 centre, const auto& outOf) {
        const std::optional<Vec3> out = outOf(place.PointToLocal(point) - centre);
        return out ? place.PointToWorld(centre + *out) : point;
    };
    if (const auto* box = dynamic_cast<const BoxCollider*>(&collider))
        return push(box->Centre(), [&](Vec3 p) { return PushOutOfBox(p, box->Size() / 2); });
    if (const auto* ball = dynamic_cast<const SphereCollider*>(&collider))
        return push(ball->Centre(), [&](Vec3 p) { return PushOutOfSphere(p, ball->Radius()); });
    if (const auto* capsule = dynamic_cast<const CapsuleCollider*>(&collider))
        return push(capsule->Centre(), [&](Vec3 p) { return PushOutOfCapsule(p, *capsule); });
    return point;
}

// The first contact on the way wins.
Vec3 SweepAgainstSurfaces(Vec3 from, Vec3 to, const TarpCloth::Surroundings& around) {
    const int steps =
        std::min(std::max(TruncateToInt(std::ceil(Distance(from, to) / around.sweepStep)), 1), around.sweepSteps);
    for (int step = 1; step <= steps; step++) {
        const Vec3 free = Lerp(from, to, float(step) / float(steps));
        Vec3 pushed = free;
        for (const Ref<Collider>& surface : around.surfaces)
            if (surface) pushed = PushOutOfCollider(*surface, pushed);
        if (!Near(pushed, free)) return pushed;
    }
    return to;
}

}  // namespace

void TarpCloth::Build(std::span<const Vec3> grid, int columns, bool resistsBending) {
    for (const Vec3 point : grid) points.push_back({point, point});
    const int rows = int(grid.size()) / columns;
    const auto join = [&](int rowA, int columnA, int rowB, int columnB) {
        if (std::max(rowA, rowB) >= rows || std::max(columnA, columnB) >= columns) return;
        const auto a = std::size_t(rowA * columns + columnA), b = std::size_t(rowB * columns + columnB);
        constraints_.push_back({a, b, Distance(grid[a], grid[b])});
    };
    for (int r = 0; r < rows; r++)
        for (int c = 0; c < columns; c++) {
            join(r, c, r, c + 1);
            join(r, c, r + 1, c);
            join(r, c, r + 1, c + 1);
            join(r, c + 1, r + 1, c);
            if (!resistsBending) continue;
            join(r, c, r, c + 2);
            join(r, c, r + 2, c);
        }
}

void TarpCloth::SimulateVerlet(const Motion& motion) {
    for (Point& point : points) {
        Vec3 way = (point.pos - point.prevPos) * (1 - motion.damping);
        if (Length(way) < motion.sleep) way = {};
        point.prevPos = point.pos;
        if (!point.pinned) point.pos += way - Vec3::Up() * (motion.gravity * motion.seconds * motion.seconds);
    }
    for (int pass = 0; pass < motion.iterations; pass++)
        for (const Constraint& link : constraints_) {
            Point &a = points[link.a], &b = points[link.b];
            const float length = Distance(a.pos, b.pos), free = float(!a.pinned + !b.pinned);
            if (free == 0 || length < 1e-6f) continue;
            const Vec3 mend = (b.pos - a.pos) * ((length - link.rest) / length / free);
            if (!a.pinned) a.pos += mend;
            if (!b.pinned) b.pos -= mend;
        }
}

// What touches something slides on, and does not bounce.
void TarpCloth::ResolveContacts(const Surroundings& around) {
    ProbeGround(around);
    for (Point& point : points) {
        if (point.pinned) continue;
        const Vec3 before = point.pos;
        if (!around.surfaces.empty()) point.pos = SweepAgainstSurfaces(point.prevPos, point.pos, around);
        if (point.groundY) point.pos.y = std::max(point.pos.y, *point.groundY + around.groundSkin);
        if (Near(point.pos, before)) continue;
        const Vec3 normal = Normalise(point.pos - before), way = point.pos - point.prevPos;
        point.prevPos = point.pos - (way - normal * Dot(way, normal)) * around.slip;
    }
}

// Looks for the ground below a few points in each frame, in turn.
void TarpCloth::ProbeGround(const Surroundings& around) {
    for (int slot = 0; slot < std::min(around.probes, int(points.size())); slot++) {
        Point& point = points[groundProbeCursor_++ % points.size()];
        if (point.pinned) continue;
        const Ray down{point.pos + Vec3::Up() * 0.5f, -Vec3::Up()};
        if (const auto hit = Physics::Raycast(down, 60, {.layers = around.groundMask, .except = around.truck}))
            point.groundY = hit->point.y;
    }
}

}  // namespace game
