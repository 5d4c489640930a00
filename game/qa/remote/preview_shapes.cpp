#include "game/qa/remote/preview_shapes.h"

#include <cmath>
#include <map>

using namespace engine;

namespace game {
namespace {

// A flat face with the whole texture on it. Seen from the side that its normal points to, `right` goes right.
void AddFace(MeshData& mesh, Vec3 middle, Vec3 right, Vec3 up) {
    const uint32_t first = uint32_t(mesh.points.size());
    const Vec3 normal = Normalise(Cross(up, right));
    for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)}) {
        mesh.points.push_back(middle + right * (corner.x - 0.5f) + up * (corner.y - 0.5f));
        mesh.normals.push_back(normal);
        mesh.uv.push_back(corner);
    }
    for (const uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) mesh.indices.push_back(first + i);
}

MeshData Cube() {
    MeshData mesh;
    constexpr Vec3 kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
    const Vec3 sides[][2] = {{kX, kY}, {-kX, kY}, {kZ, kY}, {-kZ, kY}, {kX, kZ}, {kX, -kZ}};
    for (const auto& [right, up] : sides) AddFace(mesh, Cross(up, right) * 0.5f, right, up);
    return mesh;
}

MeshData Flat(Vec3 right, Vec3 up) {
    MeshData mesh;
    AddFace(mesh, {}, right, up);
    return mesh;
}

// A shape that is round about its upright axis is made of circles, from the top to the bottom.
struct Ring {
    float radius, height;
    Vec2 normal;  // x: outwards; y: up
};
MeshData Turned(const std::vector<Ring>& rings) {
    constexpr uint32_t kSides = 48;
    MeshData mesh;
    for (std::size_t ring = 0; ring < rings.size(); ring++)
        for (uint32_t side = 0; side <= kSides; side++) {
            const float share = float(side) / kSides, angle = share * 360 * kRadians;
            const Vec3 out(-std::sin(angle), 0, std::cos(angle));
            const Ring& at = rings[ring];
            mesh.points.push_back(out * at.radius + Vec3::Up() * at.height);
            mesh.normals.push_back(out * at.normal.x + Vec3::Up() * at.normal.y);
            mesh.uv.push_back({share, 1 - float(ring) / float(rings.size() - 1)});
            if (ring == 0 || side == 0) continue;
            const uint32_t here = uint32_t(mesh.points.size()) - 1, above = here - kSides - 1;
            for (const uint32_t i : {above - 1, above, here, above - 1, here, here - 1}) mesh.indices.push_back(i);
        }
    return mesh;
}

// A ball whose halves are `gap` apart; with a gap it is a capsule.
std::vector<Ring> Ball(float gap) {
    constexpr int kRings = 24;
    std::vector<Ring> rings;
    for (int i = 0; i <= kRings; i++) {
        const float angle = float(i) * 180 / kRings * kRadians, out = std::sin(angle), up = std::cos(angle);
        rings.push_back({out / 2, up / 2 + (i * 2 <= kRings ? gap : -gap) / 2, {out, up}});
        if (i * 2 == kRings && gap > 0) rings.push_back({0.5f, -gap / 2, {1, 0}});
    }
    return rings;
}

std::vector<Ring> Can() {
    return {{0, 1, {0, 1}}, {0.5f, 1, {0, 1}}, {0.5f, 1, {1, 0}}, {0.5f, -1, {1, 0}}, {0.5f, -1, {0, -1}}, {0, -1, {0, -1}}};
}

MeshData Make(std::string_view shape) {
    if (shape == "cube") return Cube();
    if (shape == "cylinder") return Turned(Can());
    if (shape == "capsule") return Turned(Ball(1));
    if (shape == "plane") return Flat({10, 0, 0}, {0, 0, 10});
    if (shape == "quad") return Flat({1, 0, 0}, {0, 1, 0});
    return Turned(Ball(0));
}

}  // namespace

Mesh& PreviewMesh(std::string_view shape) {
    static auto& made = *new std::map<std::string, Ref<Mesh>, std::less<>>;
    Ref<Mesh>& mesh = made[std::string(shape)];
    if (!mesh) mesh = &Mesh::Create("preview " + std::string(shape), Make(shape));
    return *mesh;
}

}  // namespace game
