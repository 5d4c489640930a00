#include "game/driving/effects/dust_meshes.h"

#include <cmath>

using namespace engine;

namespace game::DustMeshes {
namespace {

constexpr int BladeSegments = 3;

float Frac(float x) { return x - std::floor(x); }

void AddCorner(MeshData& mesh, Vec3 point, Vec3 normal, Vec2 uv) {
    mesh.points.push_back(point);
    mesh.normals.push_back(Normalise(normal));
    mesh.uv.push_back(uv);
}

// Lean, direction and height are spread evenly, however many blades there are.
void AddBlade(MeshData& mesh, int blade, float lengthScale, float clodRadius) {
    const float b = float(blade), lean = Frac(b * 0.6180339f), way = Frac(b * 0.7548776f + 0.37f),
                tall = Frac(b * 0.3247179f + 0.11f);
    const Quat turn = Quat::Euler({lean * 40 + 10, way * 360, tall * 30 - 15});
    const float length = (tall * 0.22f + 0.18f) * lengthScale, bend = (way * 0.5f + 0.35f) * length;
    const Vec3 root = Vec3{std::cos(way * 360 * kRadians), 0, std::sin(way * 360 * kRadians)} * (lean * clodRadius * 0.8f);
    for (int level = 0; level <= BladeSegments; level++) {
        const float t = float(level) / BladeSegments, half = Lerp(lean * 0.018f + 0.026f, 0.004f, t);
        const auto left = uint32_t(mesh.points.size());
        for (const float side : {0.f, 1.f})
            AddCorner(mesh, root + turn * Vec3{(2 * side - 1) * half, length * t, bend * t * t},
                      turn * Vec3{0, -2 * bend * t, length}, {side, t});
        if (level < BladeSegments)
            mesh.indices.insert(mesh.indices.end(), {left, left + 2, left + 1, left + 1, left + 2, left + 3});
    }
}

void BuildClod(MeshData& mesh, float radius) {
    constexpr Vec3 kCorners[] = {{0, 0.55f, 0},         {0, -0.75f, 0},         {1, -0.1f, 0.25f},
                                 {0.2f, 0.05f, -0.95f}, {-0.9f, -0.15f, -0.3f}, {-0.3f, -0.05f, 1.05f}};
    const auto top = uint32_t(mesh.points.size()), bottom = top + 1;
    for (const Vec3 corner : kCorners) AddCorner(mesh, corner * radius, corner, {});
    for (uint32_t i = 0; i < 4; i++) {
        const uint32_t a = top + 2 + i, b = top + 2 + (i + 1) % 4;
        mesh.indices.insert(mesh.indices.end(), {top, a, b, bottom, b, a});
    }
}

MeshData BuildGrassBlades(int blades, float lengthScale, float clodRadius) {
    MeshData mesh;
    for (int blade = 0; blade < blades; blade++) AddBlade(mesh, blade, lengthScale, clodRadius);
    if (clodRadius > 0) BuildClod(mesh, clodRadius);
    return mesh;
}

}  // namespace

MeshData BuildQuad() {
    MeshData mesh;
    for (const Vec2 uv : {Vec2{0, 0}, {1, 0}, {0, 1}, {1, 1}})
        AddCorner(mesh, {uv.x - 0.5f, uv.y - 0.5f, 0}, {0, 0, -1}, uv);
    mesh.indices = {0, 2, 1, 1, 2, 3};
    return mesh;
}

MeshData BuildGrassTuft() { return BuildGrassBlades(16, 1, 0.085f); }
MeshData BuildGrassStrand() { return BuildGrassBlades(4, 0.9f, 0); }

}  // namespace game::DustMeshes
