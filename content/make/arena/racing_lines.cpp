#include "content/make/arena/racing_lines.h"

#include <cmath>
#include <vector>

#include "content/make/recipe.h"

namespace game::make {
namespace {

using engine::Vec3;

constexpr float kApart = 8;  // metres between two nodes, at most

struct Stop {
    Vec3 position;
    std::string role;
};

}  // namespace

std::string RacingLineIn(const std::string& object, const Lane& lane, const Terrain& terrain, float from, float right) {
    const auto above = [&](float metres) {
        const Lane::Place place = lane.At(metres);
        const Vec2 at = place.at + place.Right() * right;
        return Vec3{at.x, terrain.Height(at) + 1, at.y};
    };
    std::vector<Stop> nodes{{above(from), " isStartLine=true"}};
    const auto reach = [&](float to) {
        const int steps = int(std::ceil((to - from) / kApart));
        for (int step = 1; step <= steps; step++)
            nodes.push_back({above(from + (to - from) * float(step) / float(steps)), ""});
        from = to;
    };
    for (const float gate : lane.Gates()) {
        reach(gate);
        nodes.back().role = std::string(gate == lane.Gates().back() ? " isFinishLine" : " isSplit") +
                            "=true checkpointWidth=" + Text(2 * Lane::kTruck) + " leftDist=5 rightDist=5";
    }
    reach(lane.Length());

    std::string text = "  in " + object + "\n    RacingLine\n";
    for (std::size_t i = 0; i < nodes.size(); i++) {
        const Vec3 tangent = (nodes[std::min(i + 1, nodes.size() - 1)].position - nodes[i > 0 ? i - 1 : 0].position) / 2;
        text += "      nodes position=" + Text(nodes[i].position) + " inTangent=" + Text(-tangent) +
                " outTangent=" + Text(tangent) + nodes[i].role + "\n";
    }
    return text;
}

}  // namespace game::make
