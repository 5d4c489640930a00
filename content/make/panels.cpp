#include "content/make/panels.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "content/make/texels.h"

namespace game::make {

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
    std::vector<std::byte> ids;  // for each triangle, the number of its panel
    for (std::size_t t = 0; t + 2 < shell.indices.size(); t += 3) {
        Vec3 middle, normal;
        for (std::size_t i = 0; i < 3; i++)
            middle += shell.points[shell.indices[t + i]] / 3, normal += shell.normals[shell.indices[t + i]] / 3;
        ids.push_back(std::byte(PanelAt(middle, normal)));
    }
    ForTexels(shell, size, [&](int x, int y, std::size_t t, Vec3) {
        std::fill_n(&labels.bytes[(std::size_t(y) * std::size_t(size) + std::size_t(x)) * 4], 4, ids[t / 3]);
    });
    return labels;
}

}  // namespace game::make
