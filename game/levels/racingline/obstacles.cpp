#include "game/levels/racingline/obstacles.h"

#include <algorithm>
#include <array>
#include <optional>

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

constexpr float kClimbs = 1.6f, kHalfWidth = 1.2f;  // metres: what a wheel gets up, and the middle of a truck
constexpr float kThickness = 0.15f;                 // half that of the slice that is looked at
constexpr float kSteep = 0.5f;                      // a wall's normal rises less than that
constexpr float kDrop = 0.3f, kSpeed = 20;          // in a metre, so much makes a truck fly; m/s

const LayerSet kSolid{"Ground", "GroundNoShadow", "Wall", "Scenery", "SceneryMedium", "WheelRaycastable"};

const RuntimeEditableEntity* ThingOf(const SceneObject& part) { return part.Get<RuntimeEditableEntity>(Where::Above); }

// Some things break, or lie down for trucks.
bool GivesWay(const SceneObject& part) {
    const RuntimeEditableEntity* const thing = ThingOf(part);
    return part.Get<GlassFractureOnCollision>() || (thing && thing->Get<FallingGateTrigger>(Where::Below));
}

// Drives along, as high above the ground as a truck can't climb.
class Scout {
public:
    Scout(Vec3 start, const std::function<bool(const SceneObject&)>& counts)
        : counts_(counts), at_(start), ground_(start.y - 1) {}  // lines lie 1 m above the ground

    SceneObject* GoTo(Vec3 next) {
        const Vec3 way = RemoveY(next - at_);
        const float rise = std::max(passed_.back() - passed_[passed_.size() - 2], 0.f);  // it goes on so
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

    // How high a truck may be that has come over the last edge.
    float Flight() const {
        const float fall = -Physics::Gravity().y * (1 + slope_ * slope_) / (2 * kSpeed * kSpeed);
        return edge_ + slope_ * flown_ - fall * flown_ * flown_;
    }

    // By a loop or a steep ramp, which begin gently: the truck is on it already.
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
    const RuntimeEditableEntity* under_ = nullptr;  // what the truck is on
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

}  // namespace game
