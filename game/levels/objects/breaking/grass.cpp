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
    if (!_whole) _whole = filter.SharedMesh();
    if (!_whole) {
        Log::Error("Grass component on " + Name() + " requires a mesh!", this);
        return SetEnabled(false);
    }
    filter.SetSharedMesh(_whole.Get());
    _meshCollider = &TriggerAround(GetObject(), _whole.Get());

    const MeshData& mesh = _whole->Data();
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const Vec3 a = mesh.points[mesh.indices[i]], b = mesh.points[mesh.indices[i + 1]],
                   c = mesh.points[mesh.indices[i + 2]];
        const Vec3 centre = (a + b + c) / 3;
        _blades.push_back({centre, std::max({Distance(centre, a), Distance(centre, b), Distance(centre, c)})});
    }
    _triangleLookup.emplace(mesh.box, mesh.points, mesh.indices, _bucketSize);
    afterRun.Do([this] { Reset(); });
}

// ---- Cuts

bool Grass::IsPointInCapsule(Vec3 point, Vec3 bottom, Vec3 top, float squaredRadius) {
    const Vec3 axis = top - bottom;
    const float along = Dot(axis, axis) < 0.0001f ? 0 : Dot(point - bottom, axis) / Dot(axis, axis);
    const Vec3 away = point - Lerp(bottom, top, along);
    return Dot(away, away) <= squaredRadius;
}

bool Grass::IsTriangleInRadius(int triangle, Vec3 point, float squaredRadius) const {
    const Vec3 away = _blades.at(std::size_t(triangle)).centre - point;
    return away.x * away.x + away.z * away.z <= squaredRadius;
}

template <class F> void Grass::CutAround(Vec3 local, float radius, F isHit) {
    if (!_triangleLookup) return;
    const auto near = _triangleLookup->GetRanges({local.x - radius, local.z - radius}, {local.x + radius, local.z + radius});
    for (int y = near.yStart; y <= near.yEnd; y++)
        for (int x = near.xStart; x <= near.xEnd; x++)
            for (const int triangle : _triangleLookup->GetTriIndexes(x, y)) {
                Blade& blade = _blades[std::size_t(triangle)];
                if (blade.removed || !isHit(triangle, blade)) continue;
                blade.removed = _meshDirty = true;
                _removedTriangleCount++;
                if (_createCutPieces) _pendingPieces.push_back(triangle);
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
    for (Blade& blade : _blades) blade.removed = false;
    _meshDirty |= std::exchange(_removedTriangleCount, 0) > 0;
    _pendingPieces.clear();
}

float Grass::PercentageCut() const { return _blades.empty() ? 0 : float(_removedTriangleCount) / float(_blades.size()); }

// ---- What is seen

void Grass::OnLateUpdate() {
    if (std::exchange(_meshDirty, false)) Rebuild();
    for (int made = 0; made < _maxPiecesPerFrame && !_pendingPieces.empty(); made++) {
        MakePiece(_pendingPieces.front());
        _pendingPieces.pop_front();
    }
}

void Grass::Rebuild() {
    if (!_mown) _mown = &Mesh::Create(_whole->Name() + " (Grass)", _whole->Data());
    const std::vector<uint32_t>& all = _whole->Data().indices;
    MeshData& left = _mown->Edit(Channels::Indices);
    left.parts.clear();
    left.indices.clear();
    for (std::size_t i = 0; i < _blades.size(); i++)
        if (!_blades[i].removed) left.indices.insert(left.indices.end(), &all[3 * i], &all[3 * i] + 3);

    Mesh* const shown = _removedTriangleCount > 0 ? _mown.Get() : _whole.Get();
    Get<MeshFilter>()->SetSharedMesh(shown);
    if (_updateCollider && _meshCollider) _meshCollider->SetSharedMesh(shown);
}

void Grass::MakePiece(int triangle) const {
    const Vec3 centre = _blades[std::size_t(triangle)].centre;
    MeshData blade = PieceOf(_whole->Data(), std::span(_whole->Data().indices).subspan(3 * std::size_t(triangle), 3));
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
    piece.Add<MeshRenderer>().SetSharedMaterial(_pieceMaterial ? _pieceMaterial.Get()
                                                : own          ? own->SharedMaterial()
                                                               : nullptr);
    piece.Add<BoxCollider>().SetSize(
        {std::max(2 * half.x, _pieceThickness), _pieceThickness, std::max(2 * half.y, _pieceThickness)});
    auto& body = piece.Add<Body>();
    body.SetMass(_pieceMass);
    body.SetDrag(5);
    body.SetSpinDrag(10);
    Destroy(&piece, _pieceLifetime);
    Destroy(&mesh, _pieceLifetime);
}

void Grass::Describe(Type<Grass>& t) {
    t.Name("Grass").Base<Behaviour>();
    t.Field("_bucketSize", &Grass::_bucketSize);
    t.Field("_updateCollider", &Grass::_updateCollider);
    t.Field("_createCutPieces", &Grass::_createCutPieces);
    t.Field("_pieceMaterial", &Grass::_pieceMaterial);
    t.Field("_pieceLifetime", &Grass::_pieceLifetime);
    t.Field("_pieceMass", &Grass::_pieceMass);
    t.Field("_pieceThickness", &Grass::_pieceThickness);
    t.Field("_maxPiecesPerFrame", &Grass::_maxPiecesPerFrame);
    t.Field("_whole", &Grass::_whole);
}

// ---- The cutter

void GrassCutter::OnAwake() {
    _trigger = Get<Collider>();
    if (!_trigger) {
        const MeshFilter* const filter = Get<MeshFilter>();
        if (filter && filter->SharedMesh()) _trigger = &TriggerAround(GetObject(), filter->SharedMesh());
        else Log::Error("GrassCutter on " + Name() + " requires a Collider or MeshFilter with mesh!", this);
    } else if (!_trigger->Trigger()) {
        Log::Warning("GrassCutter on " + Name() + " requires a trigger collider! Converting to trigger.", this);
        _trigger->SetTrigger(true);
    }
}

void GrassCutter::OnTriggerStay(Collider& other) {
    if (!Enabled() || !_trigger || !Time::Reached(_lastCutTime + _cutInterval)) return;
    Grass* const grass = _grassLayer >> other.GetObject().Layer() & 1 ? other.Get<Grass>() : nullptr;
    if (!grass) return;
    grass->CutWithCapsule(GetTransform().Position() - Vec3::Up() * _trigger->WorldBounds().half.y, _cutRadius, _cutHeight);
    _lastCutTime = Time::Now();
}

void GrassCutter::Describe(Type<GrassCutter>& t) {
    t.Name("GrassCutter").Base<Behaviour>();
    t.Field("_cutRadius", &GrassCutter::_cutRadius);
    t.Field("_cutHeight", &GrassCutter::_cutHeight);
    t.Field("_cutInterval", &GrassCutter::_cutInterval);
    t.Field("_grassLayer", &GrassCutter::_grassLayer);
}

}  // namespace game
