#include "content/make/body/hull.h"

#include <algorithm>
#include <array>

#include "content/make/noise.h"

namespace game::make {
namespace {

using engine::Vec3;

constexpr int kCorners = 64;

// The points that reach farthest in directions spread evenly over a ball.
std::vector<Vec3> Farthest(std::span<const Vec3> points) {
    std::vector<Vec3> corners;
    for (int i = 0; i < kCorners; i++) {
        const float y = 1 - 2 * (float(i) + 0.5f) / kCorners, r = std::sqrt(1 - y * y), a = 2.3999632f * float(i);
        const Vec3 way{r * std::cos(a), y, r * std::sin(a)};
        const Vec3 p = *std::ranges::max_element(points, {}, [&](Vec3 q) { return Dot(q, way); });
        if (std::ranges::find(corners, p) == corners.end()) corners.push_back(p);
    }
    return corners;
}

}  // namespace

// Begins with a tetrahedron and takes in one corner after the other: the sides that see it go, and new ones close the hole.
// Corners are shaken by a hair first, so that never four of them lie in a plane.
engine::MeshData Hull(std::span<const Vec3> points) {
    const std::vector<Vec3> corners = Farthest(points);
    const uint32_t count = uint32_t(corners.size());
    std::vector<std::array<double, 3>> p;
    for (int i = 0; i < int(count); i++) {
        const auto shaken = [&](float v, int axis) { return double(v) + 2e-4 * (Dice(i, axis) - 0.5f); };
        p.push_back({shaken(corners[i].x, 0), shaken(corners[i].y, 1), shaken(corners[i].z, 2)});
    }
    using Side = std::array<uint32_t, 3>;
    const auto above = [&](const Side& s, uint32_t q) {  // six times the volume between the side and the point
        double e[3][3];
        for (int k = 0; k < 3; k++) {
            e[0][k] = p[s[1]][k] - p[s[0]][k];
            e[1][k] = p[s[2]][k] - p[s[0]][k];
            e[2][k] = p[q][k] - p[s[0]][k];
        }
        return (e[0][1] * e[1][2] - e[0][2] * e[1][1]) * e[2][0] + (e[0][2] * e[1][0] - e[0][0] * e[1][2]) * e[2][1] +
               (e[0][0] * e[1][1] - e[0][1] * e[1][0]) * e[2][2];
    };

    Side base{0, 1, 2};
    uint32_t top = 3;
    for (uint32_t i = 3; i < count; i++)  // any point outside the base's plane would do, but flat solids make more work
        if (std::fabs(above(base, i)) > std::fabs(above(base, top))) top = i;
    if (above(base, top) > 0) std::swap(base[1], base[2]);
    const auto [a, b, c] = base;
    std::vector<Side> sides{base, {a, c, top}, {c, b, top}, {b, a, top}};
    for (uint32_t i = 3; i < count; i++) {
        if (i == top) continue;
        std::vector<std::pair<uint32_t, uint32_t>> rim;
        std::erase_if(sides, [&](const Side& side) {
            if (above(side, i) <= 0) return false;
            for (int k = 0; k < 3; k++) {
                const std::pair edge{side[k], side[(k + 1) % 3]};
                if (std::erase(rim, std::pair{edge.second, edge.first}) == 0) rim.push_back(edge);
            }
            return true;
        });
        for (const auto& [from, to] : rim) sides.push_back({from, to, i});
    }

    engine::MeshData hull;
    std::vector<uint32_t> places(count, UINT32_MAX);
    for (const Side& side : sides)
        for (const uint32_t corner : side) {
            if (places[corner] == UINT32_MAX) {
                places[corner] = uint32_t(hull.points.size());
                hull.points.push_back(corners[corner]);
            }
            hull.indices.push_back(places[corner]);
        }
    hull.box = engine::Bounds::Around(hull.points);
    return hull;
}

}  // namespace game::make
