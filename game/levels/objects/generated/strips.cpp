#include "game/levels/objects/generated/strips.h"

#include "engine/core/log.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

void Refresh(Mesh& mesh) { mesh.RecalculateNormals(), mesh.RecalculateBox(); }

// A smooth curve: ten samples after each place, and the last place itself.
std::vector<Vec3> SampleCurve(const std::vector<Vec3>& places) {
    if (places.size() < 2) return {};
    const int count = int(places.size());
    const auto point = [&](int k) { return places[std::size_t(std::clamp(k, 0, count - 1))]; };
    std::vector<Vec3> samples;
    for (int i = 0; i < count * 10; i++) {
        const Vec3 p0 = point(i / 10 - 1), p1 = point(i / 10), p2 = point(i / 10 + 1), p3 = point(i / 10 + 2);
        const float t = float(i % 10) / 10;
        samples.push_back(p1 + 0.5f * t * (p2 - p0 + t * (2 * p0 - 5 * p1 + 4 * p2 - p3 + t * (3 * (p1 - p2) + p3 - p0))));
    }
    samples.push_back(places.back());
    return samples;
}

}  // namespace

void PlaneExtrude::OnStart() {
    MeshData square;
    square.points = {{0, 0, 0}, {0, 0, 1}, {0, 1, 1}, {0, 1, 0}};
    square.indices = {0, 1, 2, 2, 3, 0};
    mesh_ = &Mesh::Create(std::string(GetObject().Name()), std::move(square));
    Refresh(*mesh_);
    Get<MeshFilter>()->SetSharedMesh(mesh_.Get());
}

void PlaneExtrude::OnDestroy() { Destroy(mesh_.Get()); }

void PlaneExtrude1::OnUpdate() {
    const Vec3 from = point1->Position(), to = point2->Position();
    const Vec3 rise = Normalise(Cross(Cross(to - from, extrudeDir), to - from)) * extrudeLength;
    const Mat4 own = GetTransform().WorldToLocal();
    mesh_->Edit(Channels::Points).points = {own.Point(from), own.Point(to), own.Point(to + rise), own.Point(from + rise)};
    Refresh(*mesh_);
}

void PlaneExtrude2::OnUpdate() {
    const Vec3 edge = point2->Position() - point1->Position();
    GetTransform().SetPose(point1->Position(), Quat::Look(edge, extrudeDir));
    GetTransform().SetLocalScale({0, extrudeLength, Length(edge)});
}

void SplineGenerator::OnStart() {
    mesh_ = &Mesh::Create("Road");
    splineMesh->GetOrAdd<MeshFilter>().SetSharedMesh(mesh_.Get());
    splineMesh->GetOrAdd<MeshRenderer>().SetSharedMaterial(roadMaterial.Get());
    Build();
}

void SplineGenerator::OnUpdate() {
    if (Places() != builtFor_) Build();
}

void SplineGenerator::OnDestroy() { Destroy(mesh_.Get()); }

std::vector<Vec3> SplineGenerator::Places() const {
    std::vector<Vec3> places;
    for (const Ref<SceneObject>& point : controlPoints)
        if (point) places.push_back(point->GetTransform().Position());
    return places;
}

void SplineGenerator::Build() {
    builtFor_ = Places();
    if (controlPoints.size() < 2) return Log::Error("Need at least 2 control points to generate a spline.", this);
    Transform& shown = splineMesh->GetTransform();
    shown.SetPose({}, {});
    const Vec3 scale = shown.Parent() ? shown.Parent()->WorldScale() : Vec3::One();
    shown.SetLocalScale({1 / scale.x, 1 / scale.y, 1 / scale.z});
    const std::vector<Vec3> curve = SampleCurve(builtFor_);
    MeshData& road = mesh_->Edit(Channels::All) = {};
    for (uint32_t i = 0; i < curve.size(); i++) {
        const bool last = i + 1 == curve.size();
        const std::size_t at = last ? 0 : i;
        const Vec3 side = Normalise(Cross(Normalise(curve[at + 1] - curve[at]), Vec3::Up())) * (roadWidth / 2);
        const float along = float(i) / float(curve.size() - 1);
        road.points.insert(road.points.end(), {curve[at] - side, curve[at] + side});
        road.uv.insert(road.uv.end(), {{along, 0}, {along, 1}});
        if (!last) road.indices.insert(road.indices.end(), {2 * i, 2 * i + 1, 2 * i + 2, 2 * i + 1, 2 * i + 3, 2 * i + 2});
    }
    Refresh(*mesh_);
}

void PlaneExtrude::Describe(Type<PlaneExtrude>& t) {
    t.Name("PlaneExtrude").Base<Behaviour>();
    t.Field("Point1", &PlaneExtrude::point1);
    t.Field("Point2", &PlaneExtrude::point2);
    t.Field("ExtrudeLength", &PlaneExtrude::extrudeLength);
    t.Field("ExtrudeDir", &PlaneExtrude::extrudeDir);
}

void PlaneExtrude1::Describe(Type<PlaneExtrude1>& t) { t.Name("PlaneExtrude1").Base<PlaneExtrude>(); }
void PlaneExtrude2::Describe(Type<PlaneExtrude2>& t) { t.Name("PlaneExtrude2").Base<PlaneExtrude>(); }

void SplineGenerator::Describe(Type<SplineGenerator>& t) {
    t.Name("SplineGenerator").Base<Behaviour>();
    t.Field("controlPoints", &SplineGenerator::controlPoints);
    t.Field("roadWidth", &SplineGenerator::roadWidth);
    t.Field("roadMaterial", &SplineGenerator::roadMaterial);
    t.Field("splineMesh", &SplineGenerator::splineMesh);
}

}  // namespace game
