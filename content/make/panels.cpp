#include "content/make/panels.h"

#include <algorithm>
#include <cmath>

namespace game::make {

using engine::Vec2;
using engine::Vec3;

// Hood and deck lie before and behind the cab.
static int PanelAt(Vec3 p, Vec3 normal) {
    if (std::fabs(normal.x) > 0.6f) return p.x < 0 ? 90 : 120;
    if (normal.y > 0.5f && p.y > 1.15f) return 60;
    if (normal.y > 0.35f || std::fabs(normal.z) < 0.5f) return p.z > 0.4f ? 30 : 210;
    return normal.z > 0 ? 150 : 180;
}

engine::Image PanelLabels(const engine::MeshData& shell, int size) {
    engine::Image labels{size, size, engine::Format::Data, engine::Bytes(std::size_t(size) * std::size_t(size) * 4)};
    if (shell.uv.size() != shell.points.size() || shell.normals.size() != shell.points.size()) return labels;
    for (std::size_t t = 0; t + 2 < shell.indices.size(); t += 3) {
        Vec2 corners[3];
        Vec3 middle, normal;
        for (std::size_t i = 0; i < 3; i++) {
            const uint32_t at = shell.indices[t + i];
            corners[i] = shell.uv[at] * float(size);
            middle += shell.points[at] / 3;
            normal += shell.normals[at] / 3;
        }
        const auto id = std::byte(PanelAt(middle, normal));
        const auto [a, b, c] = corners;
        const Vec2 ab = b - a, ac = c - a;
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
                constexpr float kRim = 0.02f;  // no gaps within a panel
                if (u < -kRim || v < -kRim || u + v > 1 + kRim) continue;
                std::fill_n(&labels.bytes[(std::size_t(y) * std::size_t(size) + std::size_t(x)) * 4], 4, id);
            }
    }
    return labels;
}

}  // namespace game::make
