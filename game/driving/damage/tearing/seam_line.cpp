#include "game/driving/damage/tearing/seam_line.h"

#include <algorithm>
#include <vector>

using namespace engine;

namespace game {
namespace {

using Edge = TornPiece::Edge;

constexpr float SeamAngleCos = 0.78f;                    // a run turns less than this from edge to edge
constexpr float kLongestRun = 1.1f, kTrimReach = 0.12f;  // metres
constexpr float kTrimPenalty = 0.35f;

// Extends a run from one of its ends along edges that no run has taken yet, removes them from `unused`, and returns the new
// end.
Vec3 ExtendRun(Vec3 from, Vec3 tip, uint32_t corner, std::vector<Edge>& unused, float& length) {
    while (length < kLongestRun) {
        const auto farEnd = [&](const Edge& edge) { return edge.from == corner ? edge.b : edge.a; };
        const auto next = std::ranges::find_if(unused, [&](const Edge& edge) {
            return (edge.from == corner || edge.to == corner) &&
                   Dot(Normalise(tip - from), Normalise(farEnd(edge) - tip)) >= SeamAngleCos;
        });
        if (next == unused.end()) break;
        from = std::exchange(tip, farEnd(*next));
        corner = next->from == corner ? next->to : next->from;
        length += Distance(from, tip);
        unused.erase(next);
    }
    return tip;
}

std::optional<SeamLine> LongestEdgeRun(std::vector<Edge> unused, std::span<const Vec3> factoryTrim) {
    std::optional<SeamLine> best;
    float bestScore = 0;
    while (!unused.empty()) {
        const Edge first = unused.front();
        unused.erase(unused.begin());
        float score = Distance(first.a, first.b);
        const Vec3 b = ExtendRun(first.a, first.b, first.to, unused, score);
        const Vec3 a = ExtendRun(first.b, first.a, first.from, unused, score);
        if (score <= bestScore) continue;
        const auto nearAnEnd = [&](Vec3 trim) { return std::min(Distance(trim, a), Distance(trim, b)) < kTrimReach; };
        if (std::ranges::any_of(factoryTrim, nearAnEnd)) score *= kTrimPenalty;
        if (score <= bestScore || Distance(a, b) <= 0.001f) continue;
        best = SeamLine{a, b};
        bestScore = score;
    }
    return best;
}

std::optional<SeamLine> FarthestPairChord(std::span<const Edge> border) {
    Vec3 middle;
    for (const Edge& edge : border) middle += edge.a / float(border.size());
    const auto farthestFrom = [&](Vec3 point) {
        return std::ranges::max(border, {}, [&](const Edge& edge) { return Distance(edge.a, point); }).a;
    };
    const Vec3 a = farthestFrom(middle), b = farthestFrom(a);
    if (Distance(a, b) <= 0.001f) return {};
    return SeamLine{a, b};
}

}  // namespace

std::optional<SeamLine> FindSeam(std::span<const Edge> border, std::span<const Vec3> factoryTrim) {
    if (border.empty()) return {};
    std::vector<Edge> onBody;
    std::ranges::copy_if(border, std::back_inserter(onBody), &Edge::onBody);
    std::optional<SeamLine> seam = LongestEdgeRun(std::move(onBody), factoryTrim);
    if (!seam) seam = LongestEdgeRun({border.begin(), border.end()}, factoryTrim);
    if (!seam) seam = FarthestPairChord(border);

    Vec3 normals;
    for (const Edge& edge : border) normals += edge.normal;
    if (seam && Dot(normals, normals) > 1e-8f) seam->normal = Normalise(normals);
    return seam;
}

}  // namespace game
