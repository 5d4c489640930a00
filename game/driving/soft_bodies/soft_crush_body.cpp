#include "game/driving/soft_bodies/soft_crush_body.h"

#include <fmt/format.h>
#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/physics.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/soft_bodies/grid.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {

bool SoftCrushBody::Simulated() const { return body_ && !body_->Kinematic(); }

SoftCrushBody* SoftCrushBody::TryGet(const Collider& collider) {
    auto* const above = collider.Get<SoftCrushBody>(Where::Above);
    const auto isIt = [&](const Solid& solid) { return solid.baker->collider.Get() == &collider; };
    return above && std::ranges::any_of(above->solids_, isIt) ? above : nullptr;
}

std::string SoftCrushBody::Complaint(const std::string& what) const {
    return "SoftCrushBody on '" + GetHierarchyPath(GetTransform()) + "': " + what;
}

// ---- Building

void SoftCrushBody::OnStart() {
    body_ = Get<Body>(Where::Above);
    auto* const filter = Get<MeshFilter>();
    if (!filter || !filter->SharedMesh()) return;
    const MeshData& whole = filter->SharedMesh()->Data();
    centreLocal_ = whole.box.centre;
    if (!lattice_.Build(whole.points, tuning))
        return Log::Error(
            Complaint(fmt::format("lattice build failed ({} verts, spacing {}).", whole.points.size(), tuning.nodeSpacing)),
            this);

    Bind(*filter, 1);
    for (const Part& part : parts) {
        if (!part.mesh) continue;
        if (part.mesh->SharedMesh()) Bind(*part.mesh, std::max(part.softness, 0.f));
        else Log::Warning(Complaint("part '" + part.mesh->Name() + "' has no readable mesh — it will not fold."), this);
    }
}

// How many ordinary components this body costs as much memory as: it has meshes of its own, and remembers how each point
// hangs in the lattice.
std::size_t SoftCrushBody::PartsToCome() const {
    constexpr std::size_t kPointsOfAPart = 20;  // a bus has 1,900 points and takes 0.4 MB
    const auto* const filter = Get<MeshFilter>();
    std::size_t points = filter && filter->SharedMesh() ? filter->SharedMesh()->Data().points.size() : 0;
    for (const Part& part : parts)
        if (part.mesh && part.mesh->SharedMesh()) points += part.mesh->SharedMesh()->Data().points.size();
    return points / kPointsOfAPart;
}

void SoftCrushBody::Bind(MeshFilter& filter, float softness) {
    const Mat4 toBody = GetTransform().WorldToLocal() * filter.GetTransform().LocalToWorld();
    Mesh& own = filter.OwnMesh();
    shown_.push_back({&own, lattice_.AddSkin(own.Data().points, toBody, softness), Inverse(toBody), {}});
    shown_.back().shading.Prepare(own.Data());

    auto* const collider = filter.Get<MeshCollider>();
    const Mesh* const shape = collider ? collider->SharedMesh() : nullptr;
    if (!shape) return;
    if (Simulated() && !collider->Convex() && &filter.GetObject() == &GetObject()) SplitIntoHulls(*collider);
    else Bind(*collider, Mesh::Create(shape->Name() + " (soft crush)", shape->Data()), softness);
}

void SoftCrushBody::Bind(MeshCollider& collider, Mesh& own, float softness) {
    const Mat4 toBody = GetTransform().WorldToLocal() * collider.GetTransform().LocalToWorld();
    const std::vector<Vec3>& points = own.Data().points;
    solids_.push_back({std::make_unique<ColliderBaker>(collider, own, 0), lattice_.AddSkin(points, toBody, softness),
                       Inverse(toBody), points});
}

// Physics can't move a hollow shape, so convex pieces replace it.
void SoftCrushBody::SplitIntoHulls(MeshCollider& hollow) {
    const MeshData& shape = hollow.SharedMesh()->Data();
    const auto cells = [](float wanted) { return std::clamp(TruncateToInt(wanted), 1, 16); };
    const auto clouds = Grid{shape.box, cells(hullGrid.x), cells(hullGrid.y), cells(hullGrid.z)}.Sort(shape.points);
    for (std::size_t cell = 0; cell < clouds.size(); cell++) {
        if (clouds[cell].size() < 4) continue;
        MeshData fan;
        fan.points = clouds[cell];
        for (uint32_t i = 2; i < fan.points.size(); i++) fan.indices.insert(fan.indices.end(), {0, i - 1, i});
        Mesh& own = Mesh::Create(fmt::format("{} hull {}", Name(), cell), std::move(fan));
        SceneObject& child = SceneObject::Create(fmt::format("SoftHull_{}", cell), &GetTransform());
        child.SetLayer(GetObject().Layer());
        auto& hull = child.Add<MeshCollider>();
        hull.SetConvex(true);
        hull.SetSharedMesh(&own);
        hull.SetMaterial(hollow.Material());
        Bind(hull, own, 1);
    }
    hollow.SetEnabled(false);
    if (solids_.empty())
        Log::Error(
            Complaint(fmt::format("no convex hulls built from {} verts — the body has no collision.", shape.points.size())),
            this);
}

void SoftCrushBody::OnDestroy() {
    for (const Shown& each : shown_) Destroy(each.mesh.Get());
    solids_.clear();
}

// ---- Crushing

void SoftCrushBody::Ram(const Collision& collision) {
    if (collision.points.empty() || (spares && spares(collision))) return;
    const float each = Length(collision.impulse) * rammingScale / float(collision.points.size());
    if (each <= 0.001f) return;
    const Vec3 centre = GetTransform().PointToWorld(centreLocal_);
    for (const ContactPoint& contact : collision.points) {
        if (std::abs(Dot(collision.relativeVelocity, contact.normal)) < minImpactSpeed) continue;
        Crush(contact.point, contact.normal * (Dot(contact.normal, contact.point - centre) < 0 ? each : -each));
    }
}

void SoftCrushBody::Crush(Vec3 point, Vec3 impulse) {
    lattice_.AddImpulse(GetTransform().PointToLocal(point), GetTransform().DirectionToLocal(impulse));
    folded_ = awake_ = Built();
}

void SoftCrushBody::CrushAndShove(Vec3 point, Vec3 impulse) {
    Crush(point, impulse);
    if (Simulated()) body_->AddForceAt(impulse, point, Push::Impulse);
}

// Works at once, since game time may stand still. The lattice stays asleep: awake, it would fold under its own weight.
void SoftCrushBody::ResetCrush() {
    if (!Built()) return;
    lattice_.Reset();
    folded_ = awake_ = false;
    ShowLattice();
    RebuildColliders();
}

bool SoftCrushBody::TakeShape(Span shape) {
    if (!lattice_.TakeShape(shape)) return false;
    folded_ = true, awake_ = false;
    ShowLattice();
    RebuildColliders();
    return true;
}

void SoftCrushBody::OnPhysics() {
    if (!awake_) return;
    lattice_.Step(Time::Delta(), Simulated() ? Vec3() : GetTransform().DirectionToLocal(Physics::Gravity()));
    awake_ = lattice_.Moving();
    ShowLattice();
    if (!awake_ || Time::Now() - lastCook_ > colliderInterval) RebuildColliders();
}

void SoftCrushBody::ShowLattice() {
    for (Shown& each : shown_) {
        if (!each.mesh) continue;
        MeshData& data = each.mesh->Edit(Channels::Points | Channels::Normals);
        lattice_.WriteSkin(each.skin, data.points, each.fromBody);
        each.shading.Turn(data.points, data.normals);
        each.mesh->RecalculateBox();
    }
}

void SoftCrushBody::RebuildColliders() {
    for (Solid& solid : solids_) {
        lattice_.WriteSkin(solid.skin, solid.write, solid.fromBody);
        solid.baker->Rebuild(solid.write);
    }
    lattice_.MarkColliderPose();
    lastCook_ = Time::Now();
}

// ---- For wheels

float SoftCrushBody::LocalCrush(Vec3 point) const { return lattice_.Crush01(GetTransform().PointToLocal(point)); }

float SoftCrushBody::SupportForce(Vec3 point) const {
    return Built() ? Lerp(yieldForce, rigidForce, LocalCrush(point)) : rigidForce;
}

Vec3 SoftCrushBody::SurfaceOffsetWorld(Vec3 point) const {
    return GetTransform().VectorToWorld(lattice_.SurfaceOffset(GetTransform().PointToLocal(point)));
}

SurfaceData SoftCrushBody::GetSurfaceData(Vec3 point) const {
    SurfaceData data = SurfaceLibrary::Get(surface);
    data.stiffness = Lerp(freshStiffness, 1, LocalCrush(point));
    return data;
}

void Describe(Type<SoftCrushBody::Part>& t) {
    t.Name("SoftCrushBody.Part");
    t.Field("mesh", &SoftCrushBody::Part::mesh);
    t.Field("softness", &SoftCrushBody::Part::softness);
}

void SoftCrushBody::Describe(Type<SoftCrushBody>& t) {
    t.Name("SoftCrushBody").Base<Behaviour>().Base<ISurface>();
    t.Field("tuning", &SoftCrushBody::tuning);
    t.Field("parts", &SoftCrushBody::parts);
    t.Field("yieldForce", &SoftCrushBody::yieldForce);
    t.Field("rigidForce", &SoftCrushBody::rigidForce);
    t.Field("rammingScale", &SoftCrushBody::rammingScale);
    t.Field("minImpactSpeed", &SoftCrushBody::minImpactSpeed);
    t.Field("surface", &SoftCrushBody::surface);
    t.Field("freshStiffness", &SoftCrushBody::freshStiffness);
    t.Field("colliderInterval", &SoftCrushBody::colliderInterval);
    t.Field("hullGrid", &SoftCrushBody::hullGrid);
    t.Method("Crush", &SoftCrushBody::Crush).Takes({"point", "impulse"});
    t.Method("ResetCrush", &SoftCrushBody::ResetCrush);
    t.Method("LocalCrush", &SoftCrushBody::LocalCrush).Takes({"point"});
}

}  // namespace game
