#include "game/driving/racingline/racing_line.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

constexpr float UNEVEN_GROUND_DOT = 0.95f;
constexpr float JUMP_SPAWN_LOCK_DISTANCE = 6;   // metres before and after a jump
constexpr float GATE_SPAWN_LOCK_DISTANCE = 10;  // metres before a gate, which a long truck reaches into

bool IsEvenGroundBelow(Vec3 point) {
    const auto hit =
        Physics::Raycast({point + Vec3::Up() * 200, -Vec3::Up()}, 1000, {Layers::Mask({"Ground", "Wall", "Backflip"})});
    return hit && hit->collider->GetObject().Layer() == Layers::Index("Ground") && hit->normal.y >= UNEVEN_GROUND_DOT;
}

}  // namespace

uint32_t DrivableLayers() {
    return Layers::Mask(
        {"Ground", "GroundNoShadow", "SoftNoDrive", "WheelRaycastable", "WheelRaycastableNoAxle", "Backflip"});
}

// ---- Building

// The path takes the tangents that the nodes had before: new nodes are joined by straight lines the first time.
void RacingLine::RegenerateTrack() {
    measured_.clear();
    path_.emplace(std::vector<Paths::Point>(nodes.begin(), nodes.end()), looped, interpDist);
    DescribePoints();
    CalculateTangents();
}

void RacingLine::DescribePoints() {
    interpolatedPoints_.clear();
    if (nodes.empty()) return interpolatedPoints_.push_back({});
    const int count = int(nodes.size());
    bool inJump = nodes[0].isJumpStart;
    for (int i = 0, from = 0; const auto& [position, interpolation] : path_->InterpPoints()) {
        const int to = (from + 1) % count;
        const TrackNode &prev = nodes[std::size_t(from)], &next = nodes[std::size_t(to)];
        const float share = interpolation * interpolation * (3 - 2 * interpolation);
        interpolatedPoints_.push_back({
            .position = position,
            .forward = path_->GetInterpolatedPointDirection(i),
            .interpolation = interpolation,
            .prevNodeID = from,
            .nextNodeID = to,
            .lookAhead = Lerp(prev.lookAheadDistance, next.lookAheadDistance, share),
            .targetSpeed = maxSpeed * Lerp(prev.normalizedTargetSpeed, next.normalizedTargetSpeed, share),
            .insideJump = inJump,
            .respawnable = from == 0 || (!inJump && !JumpCheck(i, from, to) && IsEvenGroundBelow(position)),
        });
        if (to != 0 && i >= path_->GetInterpolatedPointIndex(to)) {
            from = to;
            inJump = (inJump || next.isJumpStart) && !next.isJumpEnd;
        }
        i++;
    }
}

bool RacingLine::JumpCheck(int point, int prevNode, int nextNode) const {
    const auto isNear = [&](int node) {
        const float there = path_->GetDistanceToInterpolatedNode(path_->GetInterpolatedPointIndex(node));
        return std::abs(there - path_->GetDistanceToInterpolatedNode(point)) <= JUMP_SPAWN_LOCK_DISTANCE;
    };
    return (nodes[std::size_t(prevNode)].isJumpEnd && isNear(prevNode)) ||
           (nodes[std::size_t(nextNode)].isJumpStart && isNear(nextNode));
}

void RacingLine::CalculateTangents() {
    const int count = int(nodes.size());
    const auto at = [&](int i) {
        return nodes[std::size_t(looped ? (i + count) % count : std::clamp(i, 0, count - 1))].position;
    };
    for (int i = 0; TrackNode & node : nodes) {
        node.outTangent = (at(i + 1) - at(i - 1)) / 2;
        node.inTangent = -node.outTangent;
        i++;
    }
}

void RacingLine::SetNodePosition(int index, Vec3 newPosition, bool regenerate) {
    if (index < 0 || index >= int(nodes.size()))
        return Log::Error(
            fmt::format("SetNodePosition: Invalid index {0} for nodes array of length {1}", index, nodes.size()));
    nodes[std::size_t(index)].position = newPosition;
    if (regenerate || index + 1 == int(nodes.size())) RegenerateTrack();
}

const Paths::Path& RacingLine::Path() {
    if (!path_) RegenerateTrack();
    return *path_;
}

std::span<const InterpolatedPoint> RacingLine::InterpolatedPoints() {
    Path();
    return interpolatedPoints_;
}

// ---- Places

// A respawn must not win a race: neither a gate that is still to be passed, nor a jump that is still to be made.
const InterpolatedPoint& RacingLine::GetClosestRespawnPoint(Vec3 position) {
    int nearest = 0, end = int(InterpolatedPoints().size());
    if (currentCheckpoint > 0) {
        for (int node = currentCheckpoint - 1; node > 0 && nearest == 0; node--)
            if (nodes[std::size_t(node)].IsGate()) nearest = path_->GetInterpolatedPointIndex(node);
        end = path_->GetInterpolatedPointIndex(currentCheckpoint);
        const float gate = path_->GetDistanceToInterpolatedNode(end);
        while (end > nearest + 1 && gate - path_->GetDistanceToInterpolatedNode(end - 1) < GATE_SPAWN_LOCK_DISTANCE) end--;
    }
    for (int i = nearest; i < end; i++)
        if (Distance(At(i).position, position) <= Distance(At(nearest).position, position)) nearest = i;
    while (nearest > 0 && !At(nearest).respawnable) nearest--;
    return At(nearest);
}

const InterpolatedPoint& RacingLine::GetClosestRespawnNode(float progress, bool lookBehind) {
    const int closest = Path().GetPointOnSpline(progress).closestInterpolatedNode;
    for (int i = closest; i >= 0 && i < int(interpolatedPoints_.size()); i += lookBehind ? -1 : 1)
        if (At(i).respawnable) return At(i);
    return At(closest);
}

Vec3 RacingLine::GetCurrentTargetPoint(Vec3 position, float lookAheadDistance) {
    int i = Path().GetPointOnSpline(position).closestInterpolatedNode;
    const float goal = path_->GetDistanceToInterpolatedNode(i) + lookAheadDistance;
    while (i + 1 < int(interpolatedPoints_.size()) && path_->GetDistanceToInterpolatedNode(i) < goal) i++;
    return At(i).position;
}

Vec3 RacingLine::GetLookAheadPoint(Vec3 position, float extra) {
    const Paths::Path::PathResult here = Path().GetPointOnSpline(position);
    return path_->AddDistanceLooped(here, At(here.closestInterpolatedNode).lookAhead + extra).closestPoint;
}

Paths::Path RacingLine::GetPreFinishLinePath(bool loop) const {
    const auto finish = std::ranges::find_if(nodes, &TrackNode::isFinishLine);
    const std::vector<Paths::Point> points(nodes.begin(), finish == nodes.end() ? finish : finish + 1);
    return {points, loop, interpDist};
}

// ---- Runs

void RacingLine::ResetRun() {
    for (TrackNode& node : nodes) node.checkpointReachTime = node.checkpointSplitSpan = 0;
    splits.clear();
    finished = false;
}

int RacingLine::SplitCount() const { return int(std::ranges::count_if(nodes, &TrackNode::IsTimed)); }

std::vector<float> RacingLine::CalculateSplitTimes() {
    std::vector<float> times;
    if (nodes.size() < 2) return times;
    int start = 0;
    const auto upTo = [&](int end) { times.push_back(CalculateSegmentTime(std::exchange(start, end), end)); };
    for (std::size_t i = 0; i < nodes.size(); i++)
        if (nodes[i].IsTimed()) upTo(Path().GetInterpolatedPointIndex(int(i)));
    if (const int last = int(InterpolatedPoints().size()) - 1; start < last) upTo(last);
    return times;
}

// Assumes that the truck starts at a tenth of the top speed, gains 35 % of it a second and never brakes.
float RacingLine::CalculateSegmentTime(int startIdx, int endIdx) {
    const float gain = 0.35f * maxSpeed;
    float speed = 0.1f * maxSpeed, time = 0;
    for (int i = startIdx; i < endIdx; i++) {
        const float metres = Distance(At(i).position, At(i + 1).position);
        const float reached = std::clamp(At(i).targetSpeed, speed, std::sqrt(speed * speed + 2 * gain * metres));
        const float gaining = (reached - speed) / gain;
        time += gaining + (metres - (speed + reached) / 2 * gaining) / reached;
        speed = reached;
    }
    return time;
}

void TrackNode::Describe(Type<TrackNode>& t) {
    t.Name("KRBRacingLine.TrackNode");
    t.Field("position", &TrackNode::position);
    t.Field("inTangent", &TrackNode::inTangent);
    t.Field("outTangent", &TrackNode::outTangent);
    t.Field("rightDist", &TrackNode::rightDist);
    t.Field("leftDist", &TrackNode::leftDist);
    t.Field("trackLeft", &TrackNode::trackLeft);
    t.Field("trackRight", &TrackNode::trackRight);
    t.Field("lookAheadDistance", &TrackNode::lookAheadDistance);
    t.Field("isCheckpoint", &TrackNode::isCheckpoint);
    t.Field("isSplit", &TrackNode::isSplit);
    t.Field("isStartLine", &TrackNode::isStartLine);
    t.Field("isFinishLine", &TrackNode::isFinishLine);
    t.Field("checkpointWidth", &TrackNode::checkpointWidth);
    t.Field("isTightGate", &TrackNode::isTightGate);
    t.Field("normalizedTargetSpeed", &TrackNode::normalizedTargetSpeed);
    t.Field("isJumpStart", &TrackNode::isJumpStart);
    t.Field("isJumpEnd", &TrackNode::isJumpEnd);
    t.Field("customPos", &TrackNode::customPos);
}

void RacingLine::Describe(Type<RacingLine>& t) {
    t.Name("KRBRacingLine.RacingLine").Base<Behaviour>();
    t.Field("looped", &RacingLine::looped);
    t.Field("nodes", &RacingLine::nodes);
    t.Field("InterpDist", &RacingLine::interpDist);
    t.Field("maxSpeed", &RacingLine::maxSpeed);
}

}  // namespace game
