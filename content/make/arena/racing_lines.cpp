#include "content/make/arena/racing_lines.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "content/make/recipe.h"

namespace game::make {
namespace {

using engine::Vec3;

// Metres.
constexpr float kApart = 8;  // between two nodes, at most
// From the lane's middle to the end of a gate: the posts stand at 10.2, and whoever has a wheel between them has passed.
constexpr float kGate = 10.2f + 2.2f;
constexpr float kOutside = 12;  // how far trucks may be carried out of a bend
constexpr float kBulge = 5;     // how far the straight way from gate to gate may cut a bend

struct Stop {
    float metres;  // along the lane
    Vec3 position;
    std::string gate = {};
};

// A gate of a line that runs `aside` of the lane's middle. It spans the lane from `left` to `right`, since trucks may change sides.
std::string Gate(std::string_view kind, float left, float right, float aside) {
    const float shift = aside - (left + right) / 2;  // to the left of the line
    return " " + std::string(kind) + "=true isTightGate=true checkpointWidth=" + Text(right - left) +
           " leftDist=" + Text(std::max(shift, 0.f)) + " rightDist=" + Text(std::max(-shift, 0.f));
}

// Between the posts, these lead round the bends. Only who cuts one misses them: who slides out of it has lost enough.
std::string BendGate(float bend, float aside) {
    return Gate("isCheckpoint", -kGate - (bend > 0 ? kOutside : 0), kGate + (bend < 0 ? kOutside : 0), aside);
}

// An arc of this length and radius bulges by length² / (8 * radius), so a gate is due whenever length / √radius has grown so much.
const float kShare = std::sqrt(8 * kBulge);

void AddBends(const Lane& lane, float from, float to, std::vector<float>& bends) {
    const auto worth = [&](float metres) { return std::sqrt(std::abs(lane.At(metres).bend)); };
    float all = 0, gone = 0;
    for (float m = from; m < to; m++) all += worth(m);
    const float count = std::round(all / kShare);
    for (float m = from, next = 0.5f; m < to; m++)
        if ((gone += worth(m)) >= all * next / count) bends.push_back(m), next++;
}

}  // namespace

std::vector<float> BendGates(const Lane& lane) {
    std::vector<float> bends;
    float from = Lane::kStart;
    for (const float gate : lane.Gates()) AddBends(lane, std::exchange(from, gate), gate, bends);
    return bends;
}

std::string RacingLineIn(const std::string& object, const Lane& lane, const Terrain& terrain, float from, float right) {
    const auto above = [&](float metres) {
        const Lane::Place place = lane.At(metres);
        const Vec2 at = place.at + place.Right() * right;
        return Vec3{at.x, terrain.Height(at) + 1, at.y};
    };
    std::vector<Stop> nodes{{from, above(from), " isStartLine=true"}};
    const auto reach = [&](float to) {
        const int steps = int(std::ceil((to - from) / kApart));
        for (int step = 1; step <= steps; step++) {
            const float metres = from + (to - from) * float(step) / float(steps);
            nodes.push_back({metres, above(metres)});
        }
        from = to;
    };
    for (const float gate : lane.Gates()) {
        reach(gate);
        nodes.back().gate = Gate(gate == lane.Gates().back() ? "isFinishLine" : "isSplit", -kGate, kGate, right);
    }
    reach(lane.Length());
    for (const float bend : BendGates(lane)) {
        const auto node = std::ranges::min_element(nodes, {}, [&](const Stop& n) { return std::abs(n.metres - bend); });
        if (node->gate.empty()) node->gate = BendGate(lane.At(bend).bend, right);
    }

    std::string text = "  in " + object + "\n    RacingLine\n";
    for (std::size_t i = 0; i < nodes.size(); i++) {
        const Vec3 tangent = (nodes[std::min(i + 1, nodes.size() - 1)].position - nodes[i > 0 ? i - 1 : 0].position) / 2;
        text += "      nodes position=" + Text(nodes[i].position) + " inTangent=" + Text(-tangent) +
                " outTangent=" + Text(tangent) + nodes[i].gate + "\n";
    }
    return text;
}

}  // namespace game::make
