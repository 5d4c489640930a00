#include "game/screens/podium/podium_placement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "engine/physics/query.h"
#include "engine/scene/layers.h"

using namespace engine;

namespace game {
namespace {

constexpr float kFlat = 0.98768836f;  // the least upward part of the ground's normal: a slope of 9 degrees
constexpr float kReach = 60, kRoof = 3, kRing = 9, kFarthest = 140, kMostSpread = 1.3f;
constexpr float kHalfWidth = 9.5f, kHalfDepth = 6.5f;
constexpr float kCameraHeight = 1.2f;  // the least height of the camera above the ground, in metres
constexpr float kSearchOn = 36;        // metres that the search goes on after the first good place, to find a better one
constexpr float kSeenAside = 2.5f;     // metres to both sides of each truck's middle, which nothing may hide

uint32_t Ground() { return Layers::Mask({"Ground", "GroundNoShadow"}); }
uint32_t Obstacles() {
    return Layers::Mask({"Wall", "Cage", "LevelBounds", "Piece", "Scenery", "SceneryMedium", "Backflip", "WheelRaycastable",
                         "WheelRaycastableNoAxle"});
}
uint32_t Solid() { return Obstacles() | Ground() | Layers::Mask({"Default"}); }

Vec3 RightOf(Vec3 facing) { return {facing.z, 0, -facing.x}; }
Vec3 Turned(Vec3 facing, float degrees) { return Quat::AngleAxis(degrees, Vec3::Up()) * facing; }

bool IsFree(const Volume& volume, uint32_t layers) {
    std::array<Collider*, 1> room;
    return Physics::Overlap(volume, room, {layers}).empty();
}

// The ground below a point: the highest flat one that is no roof; if there are only roofs, the lowest.
std::optional<Vec3> TryGround(Vec3 point) {
    std::array<Hit, 16> room;
    std::optional<Vec3> best, roof;
    for (const Hit& hit : Physics::RaycastAll({point + Vec3::Up() * kReach, -Vec3::Up()}, 2 * kReach, room, {Ground()})) {
        if (hit.normal.y < kFlat) continue;
        if (hit.point.y <= point.y + kRoof) {
            if (!best || hit.point.y > best->y) best = hit.point;
        } else if (!roof || hit.point.y < roof->y) roof = hit.point;
    }
    return best ? best : roof;
}

// How uneven the whole place is, in metres. Nothing: trucks can't stand on some of it.
std::optional<float> Spread(Vec3 centre, Vec3 facing) {
    float lowest = kInfinity, highest = -kInfinity;
    for (const float aside : {-kHalfWidth, 0.f, kHalfWidth})
        for (const float ahead : {-kHalfDepth, 0.f, kHalfDepth}) {
            const auto ground = TryGround(centre + RightOf(facing) * aside + facing * ahead);
            if (!ground) return {};
            lowest = std::min(lowest, ground->y);
            highest = std::max(highest, ground->y);
        }
    return highest - lowest;
}

struct Filming {
    float distance, height, sway;  // metres from the winner, and above; degrees to both sides
};

// Whether all trucks can be seen from there. The ground must be below the camera, since inside a mound nothing is in the way
// either.
bool CameraSees(const std::vector<PodiumAnchor>& anchors, Vec3 camera) {
    const auto ground = Physics::Raycast({camera, -Vec3::Up()}, kReach, {Ground()});
    return ground && ground->distance > kCameraHeight && IsFree(Volume::Ball(camera, 0.5f), Solid()) &&
           std::ranges::none_of(anchors, [&](const PodiumAnchor& anchor) {
               return std::ranges::any_of(std::array{-kSeenAside, 0.f, kSeenAside}, [&](float aside) {
                   const Vec3 way = anchor.ground + Vec3::Up() + anchor.facing * Vec3{aside, 0, 0} - camera;
                   return Physics::Raycast({camera, way}, Length(way), {Solid()}).has_value();
               });
           });
}

// Whether the space between camera and trucks is free: the camera comes down soon and leans to the player's truck, and
// things that it looked over before would then hide the others.
bool IsClearInFront(const PodiumPlacement::Stage& stage, float distance) {
    const Vec3 middle = stage.anchors[0].ground + stage.facing * (distance / 2) + Vec3::Up() * 2;
    return IsFree(Volume::Box(middle, {kHalfWidth * 0.7f, 1, distance / 2}, Quat::Look(stage.facing)),
                  Obstacles() | Layers::Mask({"Default"}));
}

bool IsOpen(const PodiumPlacement::Stage& stage, Vec3 centre, const Filming& filming) {
    const Quat turn = Quat::Look(stage.facing);
    constexpr Vec3 kTruck = PodiumPlacement::TruckHalfExtents;
    return IsFree(Volume::Box(centre + Vec3::Up() * 2, {kHalfWidth, 2, kHalfDepth}, turn), Obstacles()) &&
           std::ranges::all_of(stage.anchors,
                               [&](const PodiumAnchor& anchor) {
                                   const Vec3 middle = anchor.ground + Vec3::Up() * (kTruck.y + 0.6f);
                                   return IsFree(Volume::Box(middle, kTruck, anchor.facing), Solid());
                               }) &&
           std::ranges::all_of(std::array{0.f, -filming.sway, filming.sway}, [&](float turned) {
               return CameraSees(stage.anchors, stage.anchors[0].ground + Turned(stage.facing, turned) * filming.distance +
                                                    Vec3::Up() * filming.height);
           });
}

// Places all trucks, each on the ground below it.
PodiumPlacement::Stage Seated(int count, Vec3 centre, Vec3 facing) {
    PodiumPlacement::Stage stage{PodiumPlacement::BuildArc(count, centre, facing), facing};
    for (PodiumAnchor& anchor : stage.anchors) anchor.ground = TryGround(anchor.ground).value_or(anchor.ground);
    return stage;
}

}  // namespace

std::vector<PodiumAnchor> PodiumPlacement::BuildArc(int count, Vec3 centre, Vec3 facing) {
    const Vec3 right = RightOf(facing);
    const Quat ahead = Quat::Look(facing);
    std::vector<PodiumAnchor> arc = {
        {centre + facing * 1.2f, ahead},
        {centre - right * 4.5f - facing * 2, Quat::AngleAxis(17, Vec3::Up()) * ahead},
        {centre + right * 4.5f - facing * 2, Quat::AngleAxis(-17, Vec3::Up()) * ahead},
    };
    arc.resize(std::size_t(std::clamp(count, 1, 3)));
    return arc;
}

PodiumPlacement::Stage PodiumPlacement::Find(int count, Vec3 near, float cameraDistance, float cameraHeight, float sway) {
    struct {
        float spread = kInfinity;
        Vec3 centre, facing = Vec3::Forward();
    } flattest;
    std::optional<Stage> open;
    float farthest = kFarthest;
    for (float radius = 0; radius <= farthest; radius += kRing) {
        const int samples = radius == 0 ? 1 : int(std::lround(radius / kRing)) * 6;
        for (int sample = 0; sample < samples; sample++) {
            const Vec3 out = Turned(Vec3::Forward(), 360.f * float(sample) / float(samples));
            const auto centre = TryGround(near + out * radius);
            if (!centre) continue;
            const Vec3 inwards = radius == 0 ? Vec3::Forward() : -out;
            for (const float turn : {0.f, 90.f, 180.f, 270.f}) {
                const Vec3 facing = Turned(inwards, turn);
                const auto spread = Spread(*centre, facing);
                if (!spread) continue;
                if (*spread < flattest.spread) flattest = {*spread, *centre, facing};
                if (*spread > kMostSpread) continue;
                const Stage stage = Seated(count, *centre, facing);
                if (!IsOpen(stage, *centre, {cameraDistance, cameraHeight, sway})) continue;
                if (IsClearInFront(stage, cameraDistance)) return stage;
                if (!open) open = stage, farthest = std::min(farthest, radius + kSearchOn);
            }
        }
    }
    if (open) return *open;
    if (flattest.spread == kInfinity) flattest.centre = TryGround(near).value_or(near);
    return Seated(count, flattest.centre, flattest.facing);
}

Vec3 PodiumPlacement::AboveGround(Vec3 camera) {
    const Vec3 from = camera + Vec3::Up() * 15;
    const auto ground = Physics::Raycast({from, -Vec3::Up()}, 15 + kCameraHeight, {Ground()});
    return ground ? ground->point + Vec3::Up() * kCameraHeight : camera;
}

}  // namespace game
