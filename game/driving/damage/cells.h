#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/shapes.h"

// Measures of meshes, and space cut into cubes to find what lies together.
namespace game {

inline int64_t CellKey(int64_t x, int64_t y, int64_t z) {
    const auto bits = [](int64_t along) { return (along + (1 << 20)) & 0x1FFFFF; };
    return bits(x) << 42 | bits(y) << 21 | bits(z);
}
// A key for the cube with this edge that contains the point, or for another cube that many cubes away from it.
inline int64_t CellKey(engine::Vec3 p, float edge, int dx = 0, int dy = 0, int dz = 0) {
    const auto cell = [&](float along) { return int64_t(engine::TruncateToInt(std::floor(along / edge))); };
    return CellKey(cell(p.x) + dx, cell(p.y) + dy, cell(p.z) + dz);
}

struct InCell {
    int64_t key;
    uint32_t index;  // index of the point

    auto operator<=>(const InCell&) const = default;
};
std::vector<InCell> SortedByCell(std::span<const engine::Vec3> points, const auto& keyOf) {
    std::vector<InCell> sorted(points.size());
    for (uint32_t i = 0; i < points.size(); i++) sorted[i] = {keyOf(points[i]), i};
    std::ranges::sort(sorted);
    return sorted;
}

inline float MiddleExtent(const engine::Bounds& box) {  // the middle one of length, width and height
    const auto [x, y, z] = box.half;
    return 2 * (x + y + z - std::max({x, y, z}) - std::min({x, y, z}));
}

inline float SurfaceArea(std::span<const engine::Vec3> points, std::span<const uint32_t> indices) {
    float twice = 0;
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
        twice += Length(Cross(points[indices[i + 1]] - points[indices[i]], points[indices[i + 2]] - points[indices[i]]));
    return twice / 2;
}

}  // namespace game
