#include "game/levels/objects/breaking/grass.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/levels/objects/breaking/mesh_pieces.h"

using namespace engine;

namespace game {

static MeshCollider& TriggerAround(SceneObject& object, Mesh* mesh) {
    auto& hull = object.GetOrAdd<MeshCollider>();
    if (!hull.SharedMesh()) hull.SetSharedMesh(mesh);
    hull.SetConvex(true);
    hull.SetTrigger(true);
    return hull;
}

void Grass::OnAwake() {
    MeshFilter& filter = *Get<MeshFilter>();
    if (!whole) whole = filter.SharedMesh();
    if (!whole) {
        Log::Error("Grass component on " + Name() + " requires a mesh!", this);
        return SetEnabled(false);
    }
    filter.SetSharedMesh(whole.Get());
    meshCollider_ = &TriggerAround(GetObject(), whole.Get());

    const MeshData& mesh = whole->Data();
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const Vec3 a = mesh.points[mesh.indices[i]], b = mesh.points[mesh.indices[i + 1]],
                   c = mesh.points[mesh.indices[i + 2]];
        const Vec3 centre = (a + b + c) / 3;
        blades_.push_back({centre, std::max({Distance(centre, a), Distance(centre, b), Distance(centre, c)})});
    }
    triangleLookup_.emplace(mesh.box, mesh.points, mesh.indices, bucketSize);
    afterRun_.Do([this] { Reset(); });
}

// ---- Cuts

bool Grass::IsPointInCapsule(Vec3 point, Vec3 bottom, Vec3 top, float squaredRadius) {
    const Vec3 axis = top - bottom;
    const float along = Dot(axis, axis) < 0.0001f ? 0 : Dot(point - bottom, axis) / Dot(axis, axis);
    const Vec3 away = point - Lerp(bottom, top, along);
    return Dot(away, away) <= squaredRadius;
}

bool Grass::IsTriangleInRadius(int triangle, Vec3 point, float squaredRadius) const {
    const Vec3 away = blades_.at(std::size_t(triangle)).centre - point;
    return away.x * away.x + away.z * away.z <= squaredRadius;
}

template <class F> void Grass::CutAround(Vec3 local, float radius, F isHit) {
    if (!triangleLookup_) return;
    const auto near = triangleLookup_->GetRanges({local.x - radius, local.z - radius}, {local.x + radius, local.z + radius});
    for (int y = near.yStart; y <= near.yEnd; y++)
        for (int x = near.xStart; x <= near.xEnd; x++)
            for (const int triangle : triangleLookup_->GetTriIndexes(x, y)) {
                Blade& blade = blades_[std::size_t(triangle)];
                if (blade.removed || !isHit(triangle, blade)) continue;
                blade.removed = meshDirty_ = true;
                removedTriangleCount_++;
                if (createCutPieces) pendingPieces_.push_back(triangle);
            }
}

void Grass::CutWithCapsule(Vec3 position, float radius, float height) {
    const Vec3 local = GetTransform().PointToLocal(position), half{0, height / 2, 0};
    CutAround(local, radius, [&](int, const Blade& blade) {
        return IsPointInCapsule(blade.centre, local - half, local + half, (blade.size + radius) * (blade.size + radius));
    });
}

void Grass::Cut(Vec3 position, float radius) {
    const Vec3 local = GetTransform().PointToLocal(position);
    CutAround(local, radius,
              [&](int triangle, const Blade&) { return IsTriangleInRadius(triangle, local, radius * radius); });
}

void Grass::Reset() {
    for (Blade& blade : blades_) blade.removed = false;
    meshDirty_ |= std::exchange(removedTriangleCount_, 0) > 0;
    pendingPieces_.clear();
}

float Grass::PercentageCut() const { return blades_.empty() ? 0 : float(removedTriangleCount_) / float(blades_.size()); }

// ---- What is seen

void Grass::OnLateUpdate() {
    if (std::exchange(meshDirty_, false)) Rebuild();
    for (int made = 0; made < maxPiecesPerFrame && !pendingPieces_.empty(); made++) {
        MakePiece(pendingPieces_.front());
        pendingPieces_.pop_front();
    }
}

void Grass::Rebuild() {
    if (!mown_) mown_ = &Mesh::Create(whole->Name() + " (Grass)", whole->Data());
    const std::vector<uint32_t>& all = whole->Data().indices;
    MeshData& left = mown_->Edit(Channels::Indices);
    left.parts.clear();
    left.indices.clear();
    left.indices.reserve(3 * std::size_t(RemainingTriangleCount()));
    for (std::size_t i = 0; i < blades_.size(); i++)
        if (!blades_[i].removed) left.indices.insert(left.indices.end(), &all[3 * i], &all[3 * i] + 3);

    Mesh* const shown = removedTriangleCount_ > 0 ? mown_.Get() : whole.Get();
    Get<MeshFilter>()->SetSharedMesh(shown);
    if (updateCollider && meshCollider_) meshCollider_->SetSharedMesh(shown);
}

void Grass::MakePiece(int triangle) const {
    const Vec3 centre = blades_[std::size_t(triangle)].centre;
    MeshData blade = PieceOf(whole->Data(), std::span(whole->Data().indices).subspan(3 * std::size_t(triangle), 3));
    if (blade.points.size() < 3) return;
    const Vec3 normal = Normalise(Cross(blade.points[1] - blade.points[0], blade.points[2] - blade.points[0]));
    Vec2 half;
    for (Vec3& corner : blade.points) {
        corner -= centre;
        half = {std::max(half.x, std::abs(corner.x)), std::max(half.y, std::abs(corner.z))};
    }

    const Transform& patch = GetTransform();
    SceneObject& piece = SceneObject::Create("GrassTriangle");
    piece.SetLayer(Layers::Index("Piece"));
    piece.GetTransform().SetPose(patch.PointToWorld(centre),
                                 Quat::FromTo(Vec3::Up(), patch.DirectionToWorld(normal)) * patch.Rotation());
    piece.GetTransform().SetLocalScale(patch.WorldScale());
    Mesh& mesh = Mesh::Create("GrassTriangle", std::move(blade));
    piece.Add<MeshFilter>().SetSharedMesh(&mesh);
    const Renderer* const own = Get<Renderer>();
    piece.Add<MeshRenderer>().SetSharedMaterial(pieceMaterial ? pieceMaterial.Get() : own ? own->SharedMaterial() : nullptr);
    piece.Add<BoxCollider>().SetSize(
        {std::max(2 * half.x, pieceThickness), pieceThickness, std::max(2 * half.y, pieceThickness)});
    auto& body = piece.Add<Body>();
    body.SetMass(pieceMass);
    body.SetDrag(5);
    body.SetSpinDrag(10);
    Destroy(&piece, pieceLifetime);
    Destroy(&mesh, pieceLifetime);
}

void Grass::Describe(Type<Grass>& t) {
    t.Name("Grass").Base<Behaviour>();
    t.Field("_bucketSize", &Grass::bucketSize);
    t.Field("_updateCollider", &Grass::updateCollider);
    t.Field("_createCutPieces", &Grass::createCutPieces);
    t.Field("_pieceMaterial", &Grass::pieceMaterial);
    t.Field("_pieceLifetime", &Grass::pieceLifetime);
    t.Field("_pieceMass", &Grass::pieceMass);
    t.Field("_pieceThickness", &Grass::pieceThickness);
    t.Field("_maxPiecesPerFrame", &Grass::maxPiecesPerFrame);
    t.Field("_whole", &Grass::whole);
}

// ---- The cutter

void GrassCutter::OnAwake() {
    trigger_ = Get<Collider>();
    if (!trigger_) {
        const MeshFilter* const filter = Get<MeshFilter>();
        if (filter && filter->SharedMesh()) trigger_ = &TriggerAround(GetObject(), filter->SharedMesh());
        else Log::Error("GrassCutter on " + Name() + " requires a Collider or MeshFilter with mesh!", this);
    } else if (!trigger_->Trigger()) {
        Log::Warning("GrassCutter on " + Name() + " requires a trigger collider! Converting to trigger.", this);
        trigger_->SetTrigger(true);
    }
}

void GrassCutter::OnTriggerStay(Collider& other) {
    if (!Enabled() || !trigger_ || !Time::Reached(lastCutTime_ + cutInterval)) return;
    Grass* const grass = grassLayer >> other.GetObject().Layer() & 1 ? other.Get<Grass>() : nullptr;
    if (!grass) return;
    grass->CutWithCapsule(GetTransform().Position() - Vec3::Up() * trigger_->WorldBounds().half.y, cutRadius, cutHeight);
    lastCutTime_ = Time::Now();
}

void GrassCutter::Describe(Type<GrassCutter>& t) {
    t.Name("GrassCutter").Base<Behaviour>();
    t.Field("_cutRadius", &GrassCutter::cutRadius);
    t.Field("_cutHeight", &GrassCutter::cutHeight);
    t.Field("_cutInterval", &GrassCutter::cutInterval);
    t.Field("_grassLayer", &GrassCutter::grassLayer);
}

}  // namespace game
