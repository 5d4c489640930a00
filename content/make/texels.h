#pragma once

#include <algorithm>
#include <cmath>

#include "engine/scene/mesh.h"

namespace game::make {

// Visits each texel that a mesh uses of a square texture: `visit(x, y, triangle, weights)`, where `weights` blends the
// triangle's corners. Neighbours may visit a texel between them twice, so that no gaps stay.
template <class Visit> void ForTexels(const engine::MeshData& mesh, int size, Visit visit) {
    using engine::Vec2, engine::Vec3;
    for (std::size_t t = 0; t + 2 < mesh.indices.size(); t += 3) {
        const auto corner = [&](std::size_t i) { return mesh.uv[mesh.indices[t + i]] * float(size); };
        const Vec2 a = corner(0), b = corner(1), c = corner(2), ab = b - a, ac = c - a;
        const float area = ab.x * ac.y - ac.x * ab.y;
        if (std::fabs(area) < 1e-6f) continue;
        const auto bounds = [&](float Vec2::* axis) {
            const auto [low, high] = std::minmax({a.*axis, b.*axis, c.*axis});
            return std::pair(std::max(0, int(low - 1)), std::min(size - 1, int(high + 1)));
        };
        const auto [left, right] = bounds(&Vec2::x);
        const auto [low, high] = bounds(&Vec2::y);
        for (int y = low; y <= high; y++)
            for (int x = left; x <= right; x++) {
                const Vec2 q = Vec2{float(x) + 0.5f, float(y) + 0.5f} - a;
                const float u = (q.x * ac.y - ac.x * q.y) / area, v = (ab.x * q.y - q.x * ab.y) / area;
                constexpr float kRim = 0.02f;
                if (u >= -kRim && v >= -kRim && u + v <= 1 + kRim) visit(x, y, t, Vec3{1 - u - v, u, v});
            }
    }
}

}  // namespace game::make
