#include "game/levels/racingline/gates.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {

constexpr float kEarliestStart = 0.4f;
constexpr float kGateDepth = 5;  // metres to each side of the line
constexpr int kFirstAnchor = 3;  // the gate from which checkpoints are counted, unless a split is near

static float Held(float value, float low, float high) { return std::max(low, std::min(value, high)); }

GatePlaces GatePlaces::DefaultsFor(int nodeCount) {
    const auto count = float(nodeCount);
    return {kEarliestStart, std::nearbyint(count * 0.25f), std::nearbyint(count * 0.5f), count - 3};
}

void GatePlaces::HoldStart() { start = Held(start, kEarliestStart, firstSplit - 1); }
void GatePlaces::HoldFirstSplit() { firstSplit = Held(firstSplit, start + 1, secondSplit - 1); }
void GatePlaces::HoldSecondSplit() { secondSplit = Held(secondSplit, firstSplit + 1, finish - 1); }
void GatePlaces::HoldFinish(int nodeCount) { finish = Held(finish, secondSplit + 1, float(nodeCount - 3)); }

GateFrame GateFrame::At(const SplineCatmullRom& spline, float place) {
    constexpr float kStep = 0.01f;
    place = Held(place, 0, float(spline.Count() - 2));  // after the last point but one, the curve has no direction
    const Vec3 centre = spline.GetPoint(place), way = Normalise(spline.GetPoint(place + kStep) - centre);
    return {centre, Normalise(Cross(way, Vec3::Up())), way == Vec3() ? Quat() : Quat::Look(way)};
}

static void AddIntermediateCheckpoints(std::span<TrackNode> nodes, int finish) {
    const auto firstGate = std::ranges::find_if(nodes, &TrackNode::IsTimed) - nodes.begin();
    int anchor = firstGate > kFirstAnchor + 1 ? kFirstAnchor : int(firstGate);
    for (int i = anchor + 1; i < finish; i++) {
        if (nodes[i].IsTimed()) anchor = i;
        else nodes[i].isCheckpoint = (i - anchor) % 2 == 0;
    }
}

std::vector<TrackNode> MakeNodes(const SplineCatmullRom& spline, const GatePlaces& places, float gateWidth) {
    std::vector<TrackNode> nodes(spline.Count());
    if (nodes.empty()) return nodes;
    for (int i = 0; i < spline.Count(); i++) {
        nodes[i].position = spline.controlPoints[i];
        nodes[i].leftDist = nodes[i].rightDist = kGateDepth;
    }
    const auto nodeOf = [&](float place) { return int(Held(place + 1, 0, float(spline.Count() - 1))); };
    const auto gateAt = [&](float place) -> TrackNode& {
        nodes[nodeOf(place)].customPos = GateFrame::At(spline, place).centre;
        return nodes[nodeOf(place)];
    };
    nodes[nodeOf(places.start)].isStartLine = true;
    for (const float split : {places.firstSplit, places.secondSplit})
        if (nodeOf(split) < nodeOf(places.finish)) gateAt(split).isSplit = true;
    gateAt(places.finish).isFinishLine = true;
    AddIntermediateCheckpoints(nodes, nodeOf(places.finish));
    for (TrackNode& node : nodes)
        if (node.IsGate() || node.isStartLine) node.checkpointWidth = gateWidth;
    return nodes;
}

}  // namespace game
