#include "engine/render/coarse_indices.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <tuple>

namespace engine {
namespace {

struct Corner {
    uint64_t cube;
    uint32_t surface, number;
};

// A triangle, described by the three cubes that its corners are in.
struct Joined {
    std::array<uint32_t, 3> cubes;
    float lessArea;
    uint32_t first;  // position of its first index
};

float AreaOf(const MeshData& mesh, const uint32_t* t) {  // twice the triangle's area
    return Length(Cross(mesh.points[t[1]] - mesh.points[t[0]], mesh.points[t[2]] - mesh.points[t[0]]));
}

uint64_t CubeOf(Vec3 point, float grain) {
    const auto step = [&](float metres) { return uint64_t(int64_t(std::floor(metres / grain)) & 0x1fffff); };
    return step(point.x) << 42 | step(point.y) << 21 | step(point.z);
}

// For each corner, a number shared by all corners that triangles connect. Only these can replace each other: beyond a seam,
// the texture continues somewhere else.
void FindSurfaces(std::span<const uint32_t> indices, std::vector<uint32_t>& leader) {
    std::iota(leader.begin(), leader.end(), 0u);
    const auto find = [&](uint32_t corner) {
        while (leader[corner] != corner) corner = leader[corner] = leader[leader[corner]];
        return corner;
    };
    for (std::size_t i = 0; i < indices.size(); i++) leader[find(indices[i])] = find(indices[i - i % 3]);
    for (uint32_t corner = 0; corner < leader.size(); corner++) leader[corner] = find(corner);
}

// Corners on the border of large meshes stay where they are, or gaps would open towards the next one.
void KeepBorders(const MeshData& mesh, std::span<const uint32_t> indices, std::vector<Corner>& corners) {
    constexpr float kLarge = 8;  // metres from the middle
    if (Length(mesh.box.half) < kLarge) return;
    static std::vector<uint64_t> sides;
    static std::vector<bool> outside;
    sides.clear();
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
        for (std::size_t j = 0; j < 3; j++) {
            const auto [low, high] = std::minmax(indices[i + j], indices[i + (j + 1) % 3]);
            sides.push_back(uint64_t(low) << 32 | high);
        }
    std::ranges::sort(sides);
    outside.assign(mesh.points.size(), false);
    for (std::size_t i = 0; i < sides.size(); i++) {
        const bool shared = (i > 0 && sides[i - 1] == sides[i]) || (i + 1 < sides.size() && sides[i + 1] == sides[i]);
        if (!shared) outside[sides[i] >> 32] = outside[uint32_t(sides[i])] = true;
    }
    for (Corner& corner : corners)
        if (outside[corner.number]) corner.cube = uint64_t(1) << 63 | corner.number;
}

// Calls `call` for each run of neighbours with the same value.
template <class F> void ForRuns(std::span<const Corner> corners, auto Corner::* value, F call) {
    while (!corners.empty()) {
        const auto end = std::ranges::find_if(corners, [&](const Corner& c) { return c.*value != corners[0].*value; });
        const auto run = std::size_t(end - corners.begin());
        call(corners.first(run));
        corners = corners.subspan(run);
    }
}

}  // namespace

std::vector<uint32_t> CoarseIndices(const MeshData& mesh, std::span<const uint32_t> indices, float grain) {
    static std::vector<uint32_t> surfaces, cubes, standIns;  // static, so that they keep their memory
    static std::vector<Corner> corners;
    constexpr uint32_t kNone = ~0u;
    surfaces.resize(mesh.points.size());
    FindSurfaces(indices, surfaces);
    cubes.assign(mesh.points.size(), kNone);
    standIns.resize(mesh.points.size());
    corners.clear();
    for (const uint32_t corner : indices)
        if (std::exchange(cubes[corner], 0) == kNone)
            corners.push_back({CubeOf(mesh.points[corner], grain), surfaces[corner], corner});
    KeepBorders(mesh, indices, corners);
    std::ranges::sort(corners, {}, [](const Corner& c) { return std::tuple(c.cube, c.surface, c.number); });

    // In each cube one place is chosen, and from each surface the corner that lies nearest to it: so few gaps open.
    const auto nearest = [&](std::span<const Corner> among, Vec3 to) {
        return std::ranges::min_element(among, {},
                                        [&](const Corner& c) {
                                            const Vec3 off = mesh.points[c.number] - to;
                                            return Dot(off, off);
                                        })
            ->number;
    };
    uint32_t cube = 0;
    ForRuns(corners, &Corner::cube, [&](std::span<const Corner> inCube) {
        Vec3 sum;
        for (const Corner& corner : inCube) sum += mesh.points[corner.number];
        const Vec3 place = mesh.points[nearest(inCube, sum / float(inCube.size()))];
        ForRuns(inCube, &Corner::surface, [&](std::span<const Corner> ofSurface) {
            const uint32_t standIn = nearest(ofSurface, place);
            for (const Corner& corner : ofSurface) cubes[corner.number] = cube, standIns[corner.number] = standIn;
        });
        cube++;
    });

    // Many triangles may now join the same three cubes: the one that was largest stands for all of them. A frame drawn in
    // software takes 0.3 to 0.6 ms less for it.
    static std::vector<Joined> joined;
    joined.clear();
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const uint32_t* const t = &indices[i];
        std::array<uint32_t, 3> of{cubes[t[0]], cubes[t[1]], cubes[t[2]]};
        if (of[0] == of[1] || of[1] == of[2] || of[2] == of[0]) continue;
        std::ranges::rotate(of, std::ranges::min_element(of));  // turning the order keeps the front side in front
        joined.push_back({of, -AreaOf(mesh, t), uint32_t(i)});
    }
    std::ranges::sort(joined, {}, [](const Joined& one) { return std::tuple(one.cubes, one.lessArea, one.first); });
    const auto same = std::ranges::unique(joined, {}, &Joined::cubes);
    joined.erase(same.begin(), same.end());
    std::ranges::sort(joined, {}, &Joined::first);  // neighbours share corners, which is quicker to draw

    std::vector<uint32_t> coarse;
    for (const Joined& one : joined)
        for (const uint32_t corner : indices.subspan(one.first, 3)) coarse.push_back(standIns[corner]);
    return coarse;
}

namespace {

// Simplifies the triangles of `all` and adds those that are left.
void AddFewer(std::vector<uint32_t>& to, std::span<const uint32_t> all, std::span<const Vec3> points, float error,
              bool keepsBorder) {
    const std::size_t kept = to.size();
    const float size = meshopt_simplifyScale(&points[0].x, points.size(), sizeof(Vec3));
    to.resize(kept + all.size());
    to.resize(kept + meshopt_simplify(to.data() + kept, all.data(), all.size(), &points[0].x, points.size(), sizeof(Vec3), 0,
                                      error / std::max(size, 1e-6f), keepsBorder ? meshopt_SimplifyLockBorder : 0));
}

}  // namespace

std::vector<uint32_t> LandIndices(const MeshData& mesh, std::span<const uint32_t> indices, float error) {
    static std::vector<Vec3> points;  // static, so that it keeps its memory between calls
    points = mesh.points;
    // Different factors, so that a change is noticed even if one colour grows while another shrinks. Opacity counts most: on
    // a slope, 2 m left notches in the white line around its paint.
    for (std::size_t i = 0; i < mesh.colours.size(); i++) {
        const Colour32 c = mesh.colours[i];
        points[i].y += (1.4f * c.r + 0.8f * c.g + 1.1f * c.b + 4 * c.a) / 255;
    }
    std::vector<uint32_t> fewer;
    AddFewer(fewer, indices, points, error, true);
    return fewer;
}

std::vector<uint32_t> ShapeIndices(const MeshData& mesh, std::span<const uint32_t> indices, float error) {
    static std::vector<uint32_t> plain, surfaces;  // static, so that they keep their memory between calls
    static std::vector<float> areas;
    std::vector<uint32_t> fewer;
    const auto add = [](std::vector<uint32_t>& to, const uint32_t* t) { to.insert(to.end(), {t[0], t[1], t[2]}); };
    const auto differ = [&](uint32_t a, uint32_t b) {
        return mesh.colours[a].g != mesh.colours[b].g || mesh.colours[a].a != mesh.colours[b].a;
    };
    plain.clear();
    for (const uint32_t* t = indices.data(); t + 2 < indices.data() + indices.size(); t += 3)
        add(!mesh.colours.empty() && (differ(t[0], t[1]) || differ(t[1], t[2])) ? fewer : plain, t);

    const std::size_t kept = fewer.size();
    AddFewer(fewer, plain, mesh.points, error, kept > 0);  // the border towards the triangles that are kept must not change

    // Thin rods would become flat, or vanish: they stay as well.
    constexpr float kLeastLeft = 0.7f;
    surfaces.resize(mesh.points.size());
    FindSurfaces(plain, surfaces);
    areas.assign(mesh.points.size(), 0);
    for (std::size_t i = 0; i < plain.size(); i += 3) areas[surfaces[plain[i]]] += kLeastLeft * AreaOf(mesh, &plain[i]);
    for (std::size_t i = kept; i < fewer.size(); i += 3) areas[surfaces[fewer[i]]] -= AreaOf(mesh, &fewer[i]);
    const auto isThin = [&](uint32_t corner) { return areas[surfaces[corner]] > 0; };
    std::size_t end = kept;
    for (std::size_t i = kept; i < fewer.size(); i += 3)
        if (!isThin(fewer[i])) std::copy_n(&fewer[i], 3, &fewer[end]), end += 3;
    fewer.resize(end);
    for (std::size_t i = 0; i < plain.size(); i += 3)
        if (isThin(plain[i])) add(fewer, &plain[i]);
    return fewer;
}

}  // namespace engine
