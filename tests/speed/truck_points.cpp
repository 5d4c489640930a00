#include "tests/speed/truck_points.h"

#include <algorithm>
#include <vector>

#include "engine/core/error.h"
#include "engine/core/random.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game::speed {

TruckPoints::TruckPoints(const TruckRoot& truck) {
    struct Triangle {
        Transform* on;
        Vec3 a, b, c;
        float areaUpToHere;
    };
    std::vector<Triangle> all;
    float area = 0;
    for (const MeshRenderer* renderer : truck.GetAll<MeshRenderer>(Where::Below)) {
        const auto* const filter = renderer->Get<MeshFilter>();
        const Material* const material = renderer->SharedMaterial();
        if (!renderer->Enabled() || !filter || !filter->SharedMesh() || !material || material->Queue() > 2500) continue;
        const MeshData& mesh = filter->SharedMesh()->Data();
        Transform& on = renderer->GetTransform();
        for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
            const Vec3 a = mesh.points[mesh.indices[i]], b = mesh.points[mesh.indices[i + 1]],
                       c = mesh.points[mesh.indices[i + 2]];
            area += Length(Cross(on.VectorToWorld(b - a), on.VectorToWorld(c - a)));
            all.push_back({&on, a, b, c, area});
        }
    }
    if (all.empty()) throw Error("The truck shows nothing");
    Random dice(1);
    for (std::size_t i = 0; i < kCount; i++) {
        const float at = area * (float(i) + 0.5f) / kCount;
        const Triangle& found = *std::ranges::lower_bound(all, at, {}, &Triangle::areaUpToHere);
        const Vec3 there = Lerp(found.a, Lerp(found.b, found.c, dice.Range(0.f, 1.f)), dice.Range(0.f, 1.f));
        points_[i] = {found.on, there, truck.GetTransform().PointToLocal(found.on->PointToWorld(there))};
    }
}

TruckPoints::Places TruckPoints::Now() const {
    Places places;
    std::ranges::transform(points_, places.begin(),
                           [](const Point& point) { return point.on ? point.on->PointToWorld(point.there) : Vec3(); });
    return places;
}

TruckPoints::Places TruckPoints::At(Vec3 position, Quat turn) const {
    Places places;
    std::ranges::transform(points_, places.begin(), [&](const Point& point) { return position + turn * point.onTruck; });
    return places;
}

TruckPoints::Sight TruckPoints::InSight(const Camera& camera, const Places& places, const DrawnLevel& level) {
    const Vec3 eye = camera.GetTransform().Position();
    Sight sight;
    for (const Vec3 place : places) {
        const Vec3 at = camera.ToView(place);
        if (at.z <= camera.Near() || at.x < 0 || at.x > 1 || at.y < 0 || at.y > 1) continue;
        if (const SceneObject* const hider = level.Hider(eye, place)) sight.hider = hider;
        else sight.share += 1.f / kCount;
    }
    return sight;
}

}  // namespace game::speed
