#include "content/make/panels.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "content/make/texels.h"

namespace game::make {
namespace {

using engine::Vec3;

// Hood and deck lie before and behind the cab, whose pillars belong to its roof.
int PanelAt(Vec3 p, Vec3 facing) {
    // metres: the foot of the windscreen, the height from which on only its pillars slope, and half the width of an air scoop
    constexpr float kRoof = 1.15f, kScreen = 0.85f, kPillars = 1, kScoop = 0.45f;
    const bool isBeforeCab = p.z > 0.4f, isAside = std::fabs(facing.x) > 0.65f;
    if (isAside && isBeforeCab && p.y > kScreen && std::fabs(p.x) < kScoop) return 30;
    if (isAside) return p.x < 0 ? 90 : 120;
    if (isBeforeCab && p.y > kPillars && facing.y > 0.3f && facing.y < 0.9f) return 60;
    if (facing.y > 0.7f) return p.y > kRoof ? 60 : isBeforeCab ? 30 : 210;
    if (facing.y > 0.3f && p.y > (isBeforeCab ? kScreen : kRoof - 0.1f)) return 60;
    return facing.z > 0 ? 150 : 180;
}

// For each corner, the way that the body faces around it. So panels meet along the middle of a rounded edge, in an even line,
// and what is small on a panel belongs to it.
std::vector<Vec3> Facings(const engine::MeshData& shell) {
    constexpr float kReach = 0.2f;  // metres
    struct Triangle {
        Vec3 middle, facing;  // facing: as long as the triangle is large
    };
    std::vector<Triangle> triangles;
    for (std::size_t t = 0; t + 2 < shell.indices.size(); t += 3) {
        const Vec3 a = shell.points[shell.indices[t]], b = shell.points[shell.indices[t + 1]],
                   c = shell.points[shell.indices[t + 2]];
        triangles.push_back({(a + b + c) / 3, Cross(b - a, c - a)});
    }
    std::vector<Vec3> facings;
    for (std::size_t i = 0; i < shell.points.size(); i++) {
        Vec3 sum = shell.normals[i] * 1e-6f;
        for (const Triangle& triangle : triangles) {
            const Vec3 way = triangle.middle - shell.points[i];
            const float near = 1 - Dot(way, way) / (kReach * kReach);
            // Not the other side of a thin wall
            if (near > 0 && Dot(triangle.facing, shell.normals[i]) > -0.5f * Length(triangle.facing))
                sum += triangle.facing * (near * near);
        }
        facings.push_back(Normalise(sum));
    }
    return facings;
}

// Paint must go on a little beyond the seams, where pixels are mixed with what lies beside them.
void Spread(std::vector<uint8_t>& panels, int size, int texels) {
    for (int round = 0; round < texels; round++) {
        const std::vector<uint8_t> before = panels;
        for (int y = 1; y < size - 1; y++)
            for (int x = 1; x < size - 1; x++) {
                const std::size_t at = std::size_t(y) * std::size_t(size) + std::size_t(x);
                if (before[at] == 0)
                    panels[at] = std::max(
                        {before[at - 1], before[at + 1], before[at - std::size_t(size)], before[at + std::size_t(size)]});
            }
    }
}

}  // namespace

engine::Image PanelLabels(const engine::MeshData& shell, int size) {
    std::vector<uint8_t> panels(std::size_t(size) * std::size_t(size));
    if (shell.uv.size() == shell.points.size() && shell.normals.size() == shell.points.size()) {
        const std::vector<Vec3> facings = Facings(shell);
        ForTexels(shell, size, [&](int x, int y, std::size_t t, Vec3 weights) {
            const auto mix = [&](const std::vector<Vec3>& list) {
                const uint32_t* const corner = &shell.indices[t];
                return list[corner[0]] * weights.x + list[corner[1]] * weights.y + list[corner[2]] * weights.z;
            };
            panels[std::size_t(y) * std::size_t(size) + std::size_t(x)] =
                uint8_t(PanelAt(mix(shell.points), Normalise(mix(facings))));
        });
        Spread(panels, size, size / 512);
    }
    engine::Image labels{size, size, engine::Format::Data, engine::Bytes(panels.size() * 4)};
    for (std::size_t i = 0; i < panels.size(); i++) std::fill_n(&labels.bytes[i * 4], 4, std::byte(panels[i]));
    return labels;
}

}  // namespace game::make
