#include "game/levels/racingline/obstacles.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "game/driving/racingline/racing_line.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/levels/objects/breaking/glass.h"
#include "game/levels/objects/scenery/living_scenery.h"

using namespace engine;

namespace game {
namespace {

constexpr float kClimbs = 1.6f, kHalfWidth = 1.2f;  // metres: how high a wheel climbs, and half of a truck's width
constexpr float kThickness = 0.15f;                 // half the thickness of the slice that is searched
constexpr float kSteep = 0.5f;                      // a normal that rises less than this belongs to a wall
constexpr float kDrop = 0.3f, kSpeed = 20;          // where the ground drops so much in a metre, a truck flies; m/s

const LayerSet kSolid{"Ground", "GroundNoShadow", "Wall", "Scenery", "SceneryMedium", "WheelRaycastable"};

const RuntimeEditableEntity* ThingOf(const SceneObject& part) { return part.Get<RuntimeEditableEntity>(Where::Above); }

// Whether a thing breaks, or lies down when a truck comes.
bool GivesWay(const SceneObject& part) {
    const RuntimeEditableEntity* const thing = ThingOf(part);
    return part.Get<GlassFractureOnCollision>() || (thing && thing->Get<FallingGateTrigger>(Where::Below));
}

// Goes ahead along the line, so high above the ground that what it meets there can't be climbed.
class Scout {
public:
    Scout(Vec3 start, const std::function<bool(const SceneObject&)>& counts)
        : counts_(counts), at_(start), ground_(start.y - 1) {}  // lines lie 1 m above the ground

    SceneObject* GoTo(Vec3 next) {
        const Vec3 way = RemoveY(next - at_);
        // Assumes that the ground goes on rising like this
        const float rise = std::max(passed_.back() - passed_[passed_.size() - 2], 0.f);
        const float height = std::max(ground_ + rise, Flight()) + kClimbs;
        const Volume slice =
            Volume::Box({at_.x, height + kThickness, at_.z}, {kHalfWidth, kThickness, kThickness}, Quat::Look(way));
        for (const Hit& hit : Physics::SweepAll(slice, way, Length(way), hits_, {.layers = kSolid.Mask()}))
            if (Stands(hit) && std::abs(hit.normal.y) < kSteep && !IsLedUp(hit)) return &hit.collider->GetObject();
        at_ = next;
        flown_ += Length(way);
        FollowGround(height);
        return nullptr;
    }

private:
    bool Stands(const Hit& hit) const {
        const SceneObject& part = hit.collider->GetObject();
        return !hit.HitBody() && counts_(part) && !GivesWay(part);
    }

    // How high a truck may be at this point if it has jumped off the last edge.
    float Flight() const {
        const float fall = -Physics::Gravity().y * (1 + slope_ * slope_) / (2 * kSpeed * kSpeed);
        return edge_ + slope_ * flown_ - fall * flown_ * flown_;
    }

    // Whether the truck is led up by what it is on already, as by a loop or a steep ramp, which begin gently.
    bool IsLedUp(const Hit& hit) const {
        constexpr float kRise = 0.4f;
        return ThingOf(hit.collider->GetObject()) == under_ && ground_ - std::ranges::min(passed_) > kRise;
    }

    void FollowGround(float from) {
        constexpr float kDeepest = 100;
        const auto below =
            Physics::RaycastAll({{at_.x, from, at_.z}, -Vec3::Up()}, kDeepest, hits_, {.layers = kSolid.Mask()});
        const auto ground = std::ranges::find_if(below, [this](const Hit& hit) { return Stands(hit); });
        if (ground == below.end()) return;
        if (ground->point.y < ground_ - kDrop && ground_ >= Flight()) {
            slope_ = std::max(passed_.back() - passed_.front(), 0.f) / float(passed_.size() - 1);
            edge_ = ground_, flown_ = 0;
        }
        std::ranges::rotate(passed_, passed_.begin() + 1);
        passed_.back() = ground_ = ground->point.y;
        under_ = ThingOf(ground->collider->GetObject());
    }

    const std::function<bool(const SceneObject&)>& counts_;
    std::array<Hit, 16> hits_;
    Vec3 at_;
    const RuntimeEditableEntity* under_ = nullptr;  // what the truck stands on
    float ground_, edge_ = -kInfinity, slope_ = 0, flown_ = 0;
    std::array<float, 4> passed_{ground_, ground_, ground_, ground_};  // the ground's heights, metre by metre
};

}  // namespace

SceneObject* FindObstacle(RacingLine& line, const std::function<bool(const SceneObject&)>& counts) {
    const auto nodeOf = [&](auto kind) { return int(std::ranges::find_if(line.nodes, kind) - line.nodes.begin()); };
    const int start = nodeOf(&TrackNode::isStartLine), finish = nodeOf(&TrackNode::isFinishLine);
    std::optional<Scout> scout;
    Vec3 last;
    for (const InterpolatedPoint& point : line.InterpolatedPoints()) {
        if (point.prevNodeID < start || point.prevNodeID >= finish) continue;
        if (!scout) scout.emplace(last = point.position, counts);
        if (FlatDistance(last, point.position) < line.interpDist / 2) continue;
        if (SceneObject* const found = scout->GoTo(point.position)) return found;
        last = point.position;
    }
    return nullptr;
}

bool IsWalledIn(Vec3 place, const std::function<bool(const SceneObject&)>& counts) {
    constexpr int kAway = 8;                       // metres: whoever gets that far is not walled in
    constexpr float kHalfGap = 0.9f;               // half as wide as a truck, so where this ball doesn't fit, no truck does
    constexpr float kLevel = 0.3f, kDeepest = 10;  // metres
    std::array<Collider*, 256> room;
    const auto near = Physics::Overlap(Volume::Ball(place, kAway), room, {.triggers = true});
    const auto mayHelp = [&](const Collider* part) {
        return counts(part->GetObject()) && (part->AttachedBody() || part->Trigger() || GivesWay(part->GetObject()));
    };
    if (near.size() == room.size() || std::ranges::any_of(near, mayHelp)) return false;

    const auto groundAt = [&](Vec3 at) {
        const auto ground = Physics::Raycast({at, -Vec3::Up()}, kDeepest, {.layers = kSolid.Mask()});
        return ground ? ground->point.y : -kInfinity;
    };
    const float level = groundAt(place + Vec3::Up() * kClimbs);
    const auto isBlocked = [&](Vec3 at) {
        const Volume truck = Volume::Ball({at.x, level + kClimbs + kHalfGap, at.z}, kHalfGap);
        const auto met = Physics::Overlap(truck, room, {.layers = kSolid.Mask()});
        return std::ranges::any_of(met, [&](const Collider* part) { return counts(part->GetObject()); });
    };
    // Tries all ways from the start, metre by metre.
    std::array<std::array<bool, 2 * kAway + 1>, 2 * kAway + 1> seen{};
    std::vector<std::pair<int, int>> ahead{{0, 0}};
    while (!ahead.empty()) {
        const auto [x, z] = ahead.back();
        ahead.pop_back();
        if (std::max(std::abs(x), std::abs(z)) == kAway) return false;
        for (const auto& [east, north] : {std::pair(x - 1, z), {x + 1, z}, {x, z - 1}, {x, z + 1}}) {
            const Vec3 at = place + Vec3{float(east), 0, float(north)};
            if (std::exchange(seen[std::size_t(east + kAway)][std::size_t(north + kAway)], true) || isBlocked(at)) continue;
            if (std::abs(groundAt({at.x, level + kClimbs, at.z}) - level) > kLevel) return false;
            ahead.emplace_back(east, north);
        }
    }
    return true;
}

}  // namespace game
