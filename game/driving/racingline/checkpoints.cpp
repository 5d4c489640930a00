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
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace KRBRacingLine {
namespace {

constexpr float TIGHT_GATE_DEPTH = 4;  // metres

// A gate as one truck meets it: at the height of that truck, and beginning a metre before its node.
class Checkpoint {
public:
    Checkpoint(const TrackNode& node, const Collider& truck)
        : node(node), truck(truck), box(truck.WorldBounds()), height(2 * box.half.y) {
        const Quat turn = node.Rotation();
        forward = turn * Vec3::Forward();
        right = turn * Vec3::Right();
        origin = node.customPos.value_or(node.CentralPosition()) + turn * Vec3::Up() * height - forward;
        origin.y = box.centre.y;
    }

    bool IsReached() const {
        const Vec3 way = box.centre - origin;
        const float past = Dot(way, forward);
        if (node.isTightGate) return past > 1 && past <= TIGHT_GATE_DEPTH && std::abs(Dot(way, right)) <= width / 2;
        if (width <= 0 || Length(way) > 2 * width + depth + 2 * Length(box.half) + 4) return false;
        if (node.IsTimed() && past <= 1) return false;
        return Length(way) <= depth + (node.IsTimed() ? 1.5f : 3) || TouchesMiddle() || TouchesFrame();
    }

private:
    bool TouchesMiddle() const {
        const Bounds middle{origin + forward * (depth / 2), {node.IsTimed() ? 1.f : 2.f, 10 * height, depth / 2}};
        return middle.Overlaps(box) || truck.Raycast({origin, forward}, depth);
    }

    // Generous on purpose: each corner adds a box as large as all before it.
    bool TouchesFrame() const {
        const Vec3 leftEnd = origin - right * (width / 2), rightEnd = origin + right * (width / 2), far = forward * depth;
        Bounds broad{leftEnd, {1, 10 * height, 1}};
        for (const Vec3 corner : {rightEnd, leftEnd + far, rightEnd + far}) broad.Include(Bounds{corner, broad.half});
        return broad.Overlaps(box);
    }

    const TrackNode& node;
    const Collider& truck;
    const Bounds box;
    const float height, width = node.checkpointWidth, depth = node.leftDist + node.rightDist;
    Vec3 origin, forward, right;
};

int GateAfter(const RacingLine& line, int node) {
    const auto next =
        std::find_if(line.nodes.begin() + node + 1, line.nodes.end(), [](const TrackNode& n) { return n.IsGate(); });
    return next == line.nodes.end() ? -1 : int(next - line.nodes.begin());
}

}  // namespace

bool IsInGate(const TrackNode& node, const Collider& truck) { return Checkpoint(node, truck).IsReached(); }

CheckpointSetup::CheckpointSetup(KRBRacingLine::RacingLine& line, game::CarController& truck,
                                 std::function<void(int)> onCheckpointReached, float startTime)
    : RacingLine(&line), Vehicle(&truck), Behaviour(&SceneObject::Create("CheckpointBehaviour").Add<CheckpointBehaviour>()) {
    line.Path();  // gates look along their node's tangents, which come with it
    line.ResetRun();
    for (std::size_t i = 0; i < line.nodes.size(); i++)
        if (line.nodes[i].IsTimed()) line.splits.push_back(int(i));
    line.previousCheckpoint = 0;
    line.currentCheckpoint = GateAfter(line, -1);

    Behaviour->racingLine = &line;
    Behaviour->vehicle = &truck;
    Behaviour->collider = truck.chassis ? truck.chassis->Get<Collider>(Where::Below) : nullptr;
    Behaviour->onCheckpointReached = std::move(onCheckpointReached);
    Behaviour->started = startTime;
}

// A truck that stands in two gates counts both in one step.
void CheckpointBehaviour::OnPhysics() {
    while (Enabled() && racingLine && vehicle && collider && !vehicle->ReplayDriven && !racingLine->Finished) {
        const int next = racingLine->currentCheckpoint;
        if (next < 0 || !IsInGate(racingLine->nodes.at(std::size_t(next)), *collider) || !MayFinish(next)) return;
        Count(next);
    }
}

bool CheckpointBehaviour::MayFinish(int index) const {
    const std::vector<TrackNode>& nodes = racingLine->nodes;
    if (nodes[std::size_t(index)].isSplit || !nodes[std::size_t(index)].isFinishLine) return true;
    const auto missing =
        std::find_if(nodes.begin() + index, nodes.end(), [](const TrackNode& n) { return n.isSplit || n.isCheckpoint; });
    if (missing != nodes.end())
        Log::Warning(fmt::format("Cannot finish: Node {0} ({1}) not passed yet.", missing - nodes.begin(),
                                 missing->isSplit ? "Split" : "Checkpoint"));
    return missing == nodes.end();
}

void CheckpointBehaviour::Count(int index) {
    TrackNode& node = racingLine->nodes[std::size_t(index)];
    if (node.IsTimed()) Time(node);
    if (node.isSplit) {
        racingLine->previousCheckpoint = index;
        Log::Info(fmt::format("Split passed: Node {0} split is {1} reach time {2}", index, node.checkpointSplitSpan,
                              node.checkpointReachTime - started));
    } else if (node.isFinishLine) {
        racingLine->Finished = true;
        Log::Info(fmt::format("Finish line: Node {0}", index));
    }
    if (!racingLine->Finished) racingLine->currentCheckpoint = GateAfter(*racingLine, index);
    if (onCheckpointReached) onCheckpointReached(index);
}

void CheckpointBehaviour::Time(TrackNode& node) const {
    const TrackNode& before = racingLine->nodes[std::size_t(racingLine->previousCheckpoint)];
    const float since = before.isSplit && &before != &node ? before.checkpointReachTime : started;
    node.checkpointReachTime = float(engine::Time::Now());
    node.checkpointSplitSpan = node.checkpointReachTime - since;
}

void CheckpointBehaviour::Destroy() {
    SetEnabled(false);
    engine::Destroy(&GetObject());
}

void CheckpointBehaviour::DestroyAll() {
    for (CheckpointBehaviour* referee : Find::All<CheckpointBehaviour>()) referee->Destroy();
}

void CheckpointBehaviour::Describe(Type<CheckpointBehaviour>& t) {
    t.Name("KRBRacingLine.CheckpointBehaviour").Base<engine::Behaviour>();
}

}  // namespace KRBRacingLine
