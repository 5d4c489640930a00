#include "game/framework/rendering/coarse_mesh.h"

#include <cmath>
#include <numeric>
#include <unordered_map>

using namespace engine;

namespace game {
namespace {

// For each corner, a number that it shares with all corners to which triangles connect it.
std::vector<uint32_t> Surfaces(std::size_t corners, std::span<const uint32_t> indices) {
    std::vector<uint32_t> leader(corners);
    std::iota(leader.begin(), leader.end(), 0u);
    const auto find = [&](uint32_t corner) {
        while (leader[corner] != corner) corner = leader[corner] = leader[leader[corner]];
        return corner;
    };
    for (std::size_t i = 0; i < indices.size(); i++) leader[find(indices[i])] = find(indices[i - i % 3]);
    for (uint32_t corner = 0; corner < corners; corner++) leader[corner] = find(corner);
    return leader;
}

uint32_t CubeOf(Vec3 point, float grain) {
    const auto step = [&](float metres) { return uint32_t(int(std::floor(metres / grain)) & 1023); };
    return step(point.x) << 20 | step(point.y) << 10 | step(point.z);
}

struct Cube {
    Vec3 points;
    float count = 0;
};

// The corners of one surface in one cube.
struct Merged {
    const Cube* cube = nullptr;
    Vec3 normals;
    Vec2 uv;
    Colour32 colour{255, 255, 255};
    float count = 0;
    int index = -1;  // in the coarse mesh, once a triangle needs it
};

}  // namespace

void AddCoarse(const MeshData& mesh, std::span<const uint32_t> indices, const Mat4& place, float grain, MeshData& into) {
    const std::vector<uint32_t> surfaces = Surfaces(mesh.points.size(), indices);
    std::unordered_map<uint32_t, Cube> cubes;
    std::unordered_map<uint64_t, Merged> merged;
    std::vector<Merged*> mergedOf(mesh.points.size());
    for (const uint32_t corner : indices) {
        if (mergedOf[corner]) continue;
        const Vec3 point = place.Point(mesh.points[corner]);
        const uint32_t number = CubeOf(point, grain);
        Cube& cube = cubes[number];
        cube.points += point, cube.count++;

        Merged& all = *(mergedOf[corner] = &merged[uint64_t(surfaces[corner]) << 32 | number]);
        all.cube = &cube, all.count++;
        if (!mesh.normals.empty()) all.normals += mesh.normals[corner];
        if (!mesh.uv.empty()) all.uv += mesh.uv[corner];
        if (!mesh.colours.empty()) all.colour = mesh.colours[corner];
    }

    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        Merged *const a = mergedOf[indices[i]], *const b = mergedOf[indices[i + 1]], *const c = mergedOf[indices[i + 2]];
        if (a->cube == b->cube || b->cube == c->cube || c->cube == a->cube) continue;
        for (Merged* corner : {a, b, c}) {
            if (corner->index < 0) {
                corner->index = int(into.points.size());
                into.points.push_back(corner->cube->points / corner->cube->count);
                into.normals.push_back(Normalise(place.Vector(corner->normals)));
                into.uv.push_back(corner->uv / corner->count);
                into.colours.push_back(corner->colour);
            }
            into.indices.push_back(uint32_t(corner->index));
        }
    }
}

}  // namespace game
