#include "game/driving/racingline/checkpoints.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {
namespace {

constexpr float TIGHT_GATE_DEPTH = 4;  // metres

// A gate as one truck meets it: at the height of that truck, and beginning a metre before its node.
class Checkpoint {
public:
    Checkpoint(const TrackNode& node, const Collider& truck)
        : node_(node), truck_(truck), box_(truck.WorldBounds()), height_(2 * box_.half.y) {
        const Quat turn = node.Rotation();
        forward_ = turn * Vec3::Forward();
        right_ = turn * Vec3::Right();
        origin_ = node.customPos.value_or(node.CentralPosition()) + turn * Vec3::Up() * height_ - forward_;
        origin_.y = box_.centre.y;
    }

    bool IsReached() const {
        const Vec3 way = box_.centre - origin_;
        const float past = Dot(way, forward_);
        if (node_.isTightGate) return past > 1 && past <= TIGHT_GATE_DEPTH && std::abs(Dot(way, right_)) <= width_ / 2;
        if (width_ <= 0 || Length(way) > 2 * width_ + depth_ + 2 * Length(box_.half) + 4) return false;
        if (node_.IsTimed() && past <= 1) return false;
        // The arch over a finish spans the other lane, too.
        if (node_.isFinishLine && past <= depth_ && std::abs(Dot(way, right_)) <= 1.5f * width_) return true;
        return IsClose() || TouchesFrame();
    }
    float Overrun() const { return Dot(box_.centre - origin_, forward_) - 1; }  // metres beyond the line of a timed gate
    // Seconds since a truck with this velocity crossed the line of a timed gate, within the last step: it covers half a metre in
    // one, and races are lost by less.
    float Since(Vec3 velocity) const {
        const float past = Dot(box_.centre - origin_, forward_) - 1, speed = std::max(Dot(velocity, forward_), 0.1f);
        return std::clamp(past / speed, 0.f, float(Time::FixedStep()));
    }
    bool IsBehind() const {
        constexpr float kNear = 60;  // metres. Further off, a winding lane can lie behind a gate that it has yet to reach
        const Vec3 way = box_.centre - origin_;
        // A gate can also be entered from the side
        const bool canStillEnter = !node_.isTightGate && std::abs(Dot(way, right_)) < width_;
        return Dot(way, forward_) > Length(box_.half) + (canStillEnter ? depth_ : 1) && Length(way) < kNear && !IsReached();
    }
    bool IsClose() const {  // really near, not only within the wide margin around the gate
        return node_.isTightGate || Distance(box_.centre, origin_) <= depth_ + (node_.IsTimed() ? 1.5f : 3) ||
               TouchesMiddle();
    }

private:
    bool TouchesMiddle() const {
        const Bounds middle{origin_ + forward_ * (depth_ / 2), {node_.IsTimed() ? 1.f : 2.f, 10 * height_, depth_ / 2}};
        return middle.Overlaps(box_) || truck_.Raycast({origin_, forward_}, depth_);
    }

    // The box is generous on purpose: each further corner is added as a box as large as the whole one so far.
    bool TouchesFrame() const {
        const Vec3 leftEnd = origin_ - right_ * (width_ / 2), rightEnd = origin_ + right_ * (width_ / 2),
                   far = forward_ * depth_;
        Bounds broad{leftEnd, {1, 10 * height_, 1}};
        for (const Vec3 corner : {rightEnd, leftEnd + far, rightEnd + far}) broad.Include(Bounds{corner, broad.half});
        return broad.Overlaps(box_);
    }

    const TrackNode& node_;
    const Collider& truck_;
    const Bounds box_;
    const float height_, width_ = node_.checkpointWidth, depth_ = node_.leftDist + node_.rightDist;
    Vec3 origin_, forward_, right_;
};

int GateAfter(const RacingLine& line, int node) {
    const auto next =
        std::find_if(line.nodes.begin() + node + 1, line.nodes.end(), [](const TrackNode& n) { return n.IsGate(); });
    return next == line.nodes.end() ? -1 : int(next - line.nodes.begin());
}

}  // namespace

bool IsInGate(const TrackNode& node, const Collider& truck) { return Checkpoint(node, truck).IsReached(); }

static float WayTo(int node, const Paths::Path& path) {
    return path.GetDistanceToInterpolatedNode(path.GetInterpolatedPointIndex(node));
}

bool HasMissedGate(RacingLine& line, int node, const Collider& truck) {
    const Paths::Path& path = line.Path();
    return path.GetPointOnSpline(truck.WorldBounds().centre).distanceAlong > WayTo(node, path) &&
           Checkpoint(line.nodes[std::size_t(node)], truck).IsBehind();
}

float CountedWay(RacingLine& line, float metres) {
    if (line.finished || line.currentCheckpoint < 0) return metres;
    return std::min(metres, WayTo(line.currentCheckpoint, line.Path()));
}

CheckpointSetup::CheckpointSetup(game::RacingLine& line, TruckRoot& truck, std::function<void(int)> onCheckpointReached,
                                 float startTime)
    : racingLine(&line), vehicle(&truck), behaviour(&SceneObject::Create("CheckpointBehaviour").Add<CheckpointBehaviour>()) {
    line.Path();  // works out the path, since gates face along the tangents that come with it
    line.ResetRun();
    line.splits.reserve(std::size_t(line.SplitCount()));
    for (std::size_t i = 0; i < line.nodes.size(); i++)
        if (line.nodes[i].IsTimed()) line.splits.push_back(int(i));
    line.previousCheckpoint = 0;
    line.currentCheckpoint = GateAfter(line, -1);

    behaviour->racingLine_ = &line;
    behaviour->vehicle_ = &truck;
    behaviour->collider_ = truck.chassis ? truck.chassis->Get<Collider>(Where::Below) : nullptr;
    behaviour->onCheckpointReached_ = std::move(onCheckpointReached);
    behaviour->started_ = startTime;
}

// A truck that stands in two gates counts both in one step, unless it has cut the corner between them: gates have so much room
// on all sides that those round a bend overlap.
void CheckpointBehaviour::OnPhysics() {
    while (Enabled() && racingLine_ && vehicle_ && collider_ && !vehicle_->replayDriven && !racingLine_->finished) {
        const int next = racingLine_->currentCheckpoint;
        if (next < 0) return;
        const Checkpoint gate(racingLine_->nodes.at(std::size_t(next)), *collider_);
        if (!gate.IsReached() || !MayFinish(next)) return;
        const int after = GateAfter(*racingLine_, next);
        if (after >= 0 && !gate.IsClose() && IsInGate(racingLine_->nodes[std::size_t(after)], *collider_)) return;
        if (racingLine_->nodes[std::size_t(next)].IsTimed()) NoteTime(next, gate.Since(vehicle_->chassis->Velocity()));
        Count(next);
    }
}

bool CheckpointBehaviour::MayFinish(int index) const {
    const std::vector<TrackNode>& nodes = racingLine_->nodes;
    if (nodes[std::size_t(index)].isSplit || !nodes[std::size_t(index)].isFinishLine) return true;
    const auto missing =
        std::find_if(nodes.begin() + index, nodes.end(), [](const TrackNode& n) { return n.isSplit || n.isCheckpoint; });
    if (missing != nodes.end())
        Log::Warning(fmt::format("Cannot finish: Node {0} ({1}) not passed yet.", missing - nodes.begin(),
                                 missing->isSplit ? "Split" : "Checkpoint"));
    return missing == nodes.end();
}

void CheckpointBehaviour::Count(int index) {
    TrackNode& node = racingLine_->nodes[std::size_t(index)];
    if (node.isSplit) {
        racingLine_->previousCheckpoint = index;
        Log::Info(fmt::format("Split passed: Node {0} split is {1} reach time {2}", index, node.checkpointSplitSpan,
                              node.checkpointReachTime - started_));
    } else if (node.isFinishLine) {
        racingLine_->finished = true;
        Log::Info(fmt::format("Finish line: Node {0}", index));
    }
    if (!racingLine_->finished) racingLine_->currentCheckpoint = GateAfter(*racingLine_, index);
    if (onCheckpointReached_) onCheckpointReached_(index);
}

void CheckpointBehaviour::NoteTime(int index, float ago) const {
    TrackNode& node = racingLine_->nodes[std::size_t(index)];
    const TrackNode& before = racingLine_->nodes[std::size_t(racingLine_->previousCheckpoint)];
    const float since = before.isSplit && &before != &node ? before.checkpointReachTime : started_;
    node.checkpointReachTime = float(Time::Now() - ago);
    node.checkpointSplitSpan = node.checkpointReachTime - since;
}

void CheckpointBehaviour::Destroy() {
    EnableAll(false);
    engine::Destroy(&GetObject());
}

void CheckpointBehaviour::DestroyAll() {
    for (CheckpointBehaviour* referee : Find::All<CheckpointBehaviour>()) referee->Destroy();
}

void CheckpointBehaviour::Describe(Type<CheckpointBehaviour>& t) {
    t.Name("KRBRacingLine.CheckpointBehaviour").Base<engine::Behaviour>();
}

}  // namespace game
