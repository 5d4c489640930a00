#include <gtest/gtest.h>

#include <set>

#include "content/make/body/contour.h"
#include "content/make/body/hull.h"
#include "content/make/body/unwrap.h"
#include "content/make/noise.h"

namespace game::make {
namespace {

// A box with a slot has edges, corners, and two surfaces that face each other.
float SlottedBox(Vec3 p) {
    const auto box = [&](Vec3 centre, Vec3 half) {
        const Vec3 q = p - centre;
        return std::max({std::fabs(q.x) - half.x, std::fabs(q.y) - half.y, std::fabs(q.z) - half.z});
    };
    return std::max(box({}, {0.9f, 0.5f, 1.3f}), -box({0, 0.5f, 0}, {2, 0.31f, 0.4f}));
}

Surface Slotted() {
    const Contour contour{
        .distance = SlottedBox, .kindAt = [](Vec3) { return uint8_t(0); }, .box = {{}, {1.1f, 0.7f, 1.5f}}};
    return contour.Trace();
}

TEST(Contour, KeepsEdgesSharpAndSidesEqual) {
    const Surface surface = Slotted();
    ASSERT_GT(surface.triangles.size(), 1000u);
    float volume = 0;
    for (std::size_t i = 0; i < surface.triangles.size(); i += 3) {
        const Vec3 a = surface.points[surface.triangles[i]], b = surface.points[surface.triangles[i + 1]];
        volume += Dot(a, Cross(b, surface.points[surface.triangles[i + 2]])) / 6;
    }
    EXPECT_NEAR(volume, 1.8f * 1 * 2.6f - 1.8f * 0.31f * 0.8f, 0.003f);

    const std::set<std::array<float, 3>> points = [&] {
        std::set<std::array<float, 3>> all;
        for (const Vec3 p : surface.points) all.insert({p.x, p.y, p.z});
        return all;
    }();
    for (const Vec3 p : surface.points) {
        EXPECT_NEAR(SlottedBox(p), 0, 1e-3f);
        EXPECT_TRUE(points.contains({-p.x, p.y, p.z}));
    }
}

TEST(Contour, LeavesOutWhatIsDropped) {
    Contour contour{.distance = SlottedBox, .kindAt = [](Vec3) { return uint8_t(0); }, .box = {{}, {1.1f, 0.7f, 1.5f}}};
    contour.kindAt = [](Vec3 p) { return p.y < -0.49f ? Contour::kDropped : uint8_t(3); };
    const Surface surface = contour.Trace();
    for (std::size_t i = 0; i < surface.triangles.size(); i += 3) {
        EXPECT_EQ(surface.kinds[i / 3], 3);
        float highest = -1;
        for (int k = 0; k < 3; k++) highest = std::max(highest, surface.points[surface.triangles[i + k]].y);
        EXPECT_GT(highest, -0.49f);
    }
}

TEST(Unwrap, UsesNoTexelTwice) {
    constexpr int kSize = 256;
    const Surface surface = Slotted();
    const Unwrapped flat = Unwrap(surface, kSize);
    std::vector<int> owners(kSize * kSize, -1);
    int used = 0;
    for (std::size_t t = 0; t < surface.triangles.size() / 3; t++) {
        const Vec2 a = flat.uv[t * 3] * float(kSize), b = flat.uv[t * 3 + 1] * float(kSize) - a,
                   c = flat.uv[t * 3 + 2] * float(kSize) - a;
        const float area = b.x * c.y - c.x * b.y;
        const int left = int(a.x + std::min({0.f, b.x, c.x})), right = int(a.x + std::max({0.f, b.x, c.x}));
        const int low = int(a.y + std::min({0.f, b.y, c.y})), high = int(a.y + std::max({0.f, b.y, c.y}));
        for (int y = low; y <= high; y++)
            for (int x = left; x <= right; x++) {
                const Vec2 q = Vec2{float(x) + 0.5f, float(y) + 0.5f} - a;
                const float u = (q.x * c.y - c.x * q.y) / area, v = (b.x * q.y - q.x * b.y) / area;
                if (std::min({u, v, 1 - u - v}) < 1e-3f) continue;
                ASSERT_EQ(owners[y * kSize + x], -1) << "triangles " << t << " and " << owners[y * kSize + x];
                owners[y * kSize + x] = int(t);
                used++;
            }
    }
    EXPECT_GT(used, kSize * kSize / 3);
}

TEST(Hull, HoldsAllPointsAndIsClosed) {
    std::vector<Vec3> points;
    for (int i = 0; i < 3000; i++) {  // a body with flat sides, like those of trucks
        const Vec3 p{2 * Dice(i, 1) - 1, Dice(i, 2), 5 * Dice(i, 3)};
        points.push_back({p.x, i % 3 ? p.y : 1, p.z});
    }
    const engine::MeshData hull = Hull(points);
    EXPECT_LE(hull.points.size(), 64u);
    // True for every closed surface of triangles without holes.
    EXPECT_EQ(hull.indices.size() / 3, 2 * hull.points.size() - 4);
    for (std::size_t i = 0; i < hull.indices.size(); i += 3) {
        const Vec3 a = hull.points[hull.indices[i]], b = hull.points[hull.indices[i + 1]],
                   c = hull.points[hull.indices[i + 2]];
        const Vec3 normal = Normalise(Cross(b - a, c - a));
        for (const Vec3 p : hull.points) EXPECT_LT(Dot(normal, p - a), 0.01f);
    }
}

}  // namespace
}  // namespace game::make
