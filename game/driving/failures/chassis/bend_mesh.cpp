#include "game/driving/failures/chassis/bend_mesh.h"

#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {

static Mat4 ToTruck(const MeshFilter& filter, const Transform& truck) {
    return truck.WorldToLocal() * filter.GetTransform().LocalToWorld();
}

std::vector<Vec3> PointsOnTruck(const MeshFilter& filter, const Transform& truck) {
    if (!filter.SharedMesh()) return {};
    const Mat4 toTruck = ToTruck(filter, truck);
    std::vector<Vec3> points = filter.SharedMesh()->Data().points;
    for (Vec3& point : points) point = toTruck.Point(point);
    return points;
}

Undo BendMesh(MeshFilter& filter, const Transform& truck, std::string_view suffix, const std::function<Vec3(Vec3)>& move) {
    if (!filter.SharedMesh()) return {};
    const Mat4 toTruck = ToTruck(filter, truck), back = Inverse(toTruck);
    const auto moved = [&](Vec3 point) { return back.Point(move(toTruck.Point(point))); };
    MeshData bent = filter.SharedMesh()->Data();
    // Normals are carried along, not worked out anew: that would show the seams of round tubes.
    constexpr float kNear = 0.01f;
    for (std::size_t i = 0; i < bent.normals.size(); i++)
        bent.normals[i] = Normalise(moved(bent.points[i] + bent.normals[i] * kNear) - moved(bent.points[i]));
    for (Vec3& point : bent.points) point = moved(point);
    return SwapMesh(filter, suffix, std::move(bent));
}

}  // namespace game
