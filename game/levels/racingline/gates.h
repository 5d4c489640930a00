#pragma once

#include <span>

#include "game/driving/racingline/racing_line.h"
#include "game/levels/racingline/spline.h"

namespace game {

// Where the gates of a lane stand, as parameters of its spline. A gate at p belongs to the node with the index int(p) + 1.
struct GatePlaces {
    float start = 0, firstSplit = 0, secondSplit = 0, finish = 0;

    static GatePlaces DefaultsFor(int nodeCount);

    // Each of these keeps a gate at least one node away from its neighbours. Where there is no room, only the earlier
    // neighbour counts.
    void HoldStart();
    void HoldFirstSplit();
    void HoldSecondSplit();
    void HoldFinish(int nodeCount);
};

struct GateFrame {
    Vec3 centre, across;  // the second points to the left of the way
    engine::Quat rotation;

    static GateFrame At(const SplineCatmullRom&, float place);
};

// A node for each point, with the gates on them and a checkpoint on every second one between these.
std::vector<TrackNode> MakeNodes(const SplineCatmullRom&, const GatePlaces&, float gateWidth);

}  // namespace game
