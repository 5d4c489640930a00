#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "engine/core/shapes.h"

namespace game {

// A box cut into equal cells. They count along x first, then y, then z.
struct Grid {
    engine::Bounds box;
    int x, y, z;  // number of cells along each axis, at least 1

    engine::Vec3 CellSize() const { return 2 * box.half * engine::Vec3{1 / float(x), 1 / float(y), 1 / float(z)}; }

    std::vector<std::vector<engine::Vec3>> Sort(std::span<const engine::Vec3> points) const {  // a list for each cell
        const auto index = [](float along, float size, int cells) {
            return size > 1e-5f ? std::clamp(engine::TruncateToInt(along / size), 0, cells - 1) : 0;
        };
        const engine::Vec3 size = CellSize();
        std::vector<std::vector<engine::Vec3>> cells(std::size_t(x * y * z));
        for (const engine::Vec3 point : points) {
            const engine::Vec3 p = point - box.Min();
            cells[std::size_t(index(p.x, size.x, x) + x * (index(p.y, size.y, y) + y * index(p.z, size.z, z)))].push_back(
                point);
        }
        return cells;
    }
};

}  // namespace game
