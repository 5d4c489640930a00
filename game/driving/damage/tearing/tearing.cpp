// Metal that has had too much breaks out. What becomes of the piece depends on its shape.
#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tearing/peel_flap_cloth.h"
#include "game/driving/damage/tearing/seam_line.h"

using namespace engine;

namespace game {

static constexpr std::size_t MaxPendingTears = 8;
static const Property kPaint{"_MainTex"}, kPrimer{"_PrimerTex"}, kColour{"_Color"}, kHighDetail{"_HighDetail"};

// Sheet metal that is hit again and again tears more easily.
float DamageTarget::TearStrength(const Hit& hit, DentMode how) {
    const float power = std::clamp(hit.power, 0.f, 1.2f);
    float strength = power * (Clamp01((hit.power - 0.3f) / 0.45f) * 0.88f + 0.12f);
    if (!how.destroyPieces && hit.power > 0.3f) {
        const double now = ReplayClock >= 0 ? ReplayClock : Time::Now();
        _bashFatigue = now - _lastBashTime < 3 ? std::min(_bashFatigue + 0.25f, 1.5f) : 0.25f;
        _lastBashTime = now;
    }
    if (!how.destroyPieces) strength *= _bashFatigue + 1;

    // A glancing blow tears less.
    const float speed = Length(hit.velocity);
    const float headOn = speed > 0.01f ? std::abs(Dot(hit.normal, hit.velocity)) / speed : 1;
    return strength * (Clamp01((headOn - 0.3f) * 2) * 0.75f + 0.25f) * _tearRate;
}

bool DamageTarget::Tear(const Hit& hit, DentMode how) {
    const float strength = TearStrength(hit, how);
    int destroyCount = 0;
    for (std::size_t i = 0; i < oldVertices.size(); i++) {
        const Vec3 away = oldVertices[i] - hit.position;
        nearBlow[i] = Dot(away, away) <= damageRadius * damageRadius;
        if (!nearBlow[i]) continue;
        damage[i] += strength * colors[i].r;  // what the frame holds stays
        if (damage[i] <= maxDamage) continue;
        destroyed[i] = true;
        destroyCount++;
    }
    if (!destroyCount || destroyCount < torn.Topology().TearGate(_toWorld)) return false;
    const TornTriangles::Torn gone = torn.Tear(nearBlow, destroyed, brittle);
    if (gone.piece.empty()) return false;

    _tearRate = std::max(1.8f, 3.5f / (1 + 0.2f * float(++_panelTears)));
    trianglesChanged = true;
    const MeshData now = DentedShape();
    const bool longAgo = how.bypassAnimation && ReplayClock >= 0;
    _pendingTears.push_back({TornPiece::Cut(now, gone.piece, torn), hit, how.destroyPieces, false, longAgo});
    if (!gone.detached.empty() && !how.destroyPieces)
        _pendingTears.push_back({TornPiece::Cut(now, gone.detached, torn), hit, false, true, longAgo});
    MarkTearRim();
    while (!how.destroyPieces && _pendingTears.size() > MaxPendingTears) BuildOldestTear();
    return true;
}

// As it will be shown once the dents have settled, without triangles.
MeshData DamageTarget::DentedShape() {
    const MeshData& whole = sourceMesh->Data();
    MeshData now;
    now.points = vertices;
    now.normals = whole.normals;
    shading.Turn(vertices, now.normals);
    now.uv = whole.uv;
    now.parts = whole.parts;
    if (painted) now.colours = whole.colours;
    else std::ranges::transform(colors, std::back_inserter(now.colours), [](Colour c) { return Colour32(c); });
    return now;
}

// The material shows bare metal where the corners' alpha is 0.
void DamageTarget::MarkTearRim() {
    const std::vector<uint32_t>& left = torn.Left();
    for (std::size_t i = 0; i + 2 < left.size(); i += 3) {
        const std::span corners(&left[i], 3);
        if (left[i] == left[i + 1] || std::ranges::none_of(corners, [&](uint32_t c) { return destroyed[c]; })) continue;
        for (uint32_t corner : corners)
            if (destroyed[corner]) colors[corner].a = 0;
    }
    swapColours = true;
}

void DamageTarget::MendTears() {
    for (const LivePiece& live : std::exchange(_livePieces, {}))
        if (live.piece) live.piece->Detach();
    _pieceSeq = 0;
    _pendingBreaks.clear();
    _pendingTears.clear();
    _pendingReplayPanels.clear();
    std::ranges::fill(damage, 0.f);
    std::ranges::fill(destroyed, false);
    _panelTears = 0;
    _tearRate = 3.5f;
    torn.Restore();
    trianglesChanged = !torn.Left().empty();
}

// ---- Pieces

bool DamageTarget::HighDetail() { return Shader::Globals().Get(kHighDetail, 1.f) > 0.5f; }
bool DamageTarget::PiecesCanHang() const { return body && !brittle && HighDetail(); }

void DamageTarget::BuildOldestTear() {
    PendingTear tear = std::move(_pendingTears.front());
    _pendingTears.pop_front();
    using enum TornPiece::Shape;
    const TornPiece::Shape shape = tear.island || brittle ? Shard : tear.piece.Classify();
    const bool hangs = shape != Shard && PiecesCanHang() && std::ranges::any_of(tear.piece.border, &TornPiece::Edge::onBody);
    if (hangs) tear.piece.Subdivide(shape == Panel);
    if (!brittle) tear.piece.MarkBorder();
    const auto seam = hangs && shape == Panel ? FindSeam(tear.piece.border, FactoryTrim()) : std::nullopt;
    if (shape != Shard && !tear.destroyPieces) FrayHole(tear.piece, seam);
    if (!hangs && (tear.destroyPieces || tear.longAgo)) return;

    DamagePiece& piece = MakePiece(tear.island ? "DetachedIsland" : "DamagePiece", std::move(tear.piece.mesh));
    if (hangs) FrayPiece(piece, tear.piece, seam);
    if (seam) return MakePanel(piece, *seam);
    if (hangs) return MakeFlap(piece, std::move(tear.piece.border));
    if (Material* frayed = GetTornPieceMaterial()) piece.materials = {frayed};
    piece.LaunchBreakaway(tear.hit.velocity);
}

std::vector<Vec3> DamageTarget::FactoryTrim() {
    std::vector<Vec3> points;
    const std::vector<uint8_t>& isTrim = torn.Topology().factoryTrim;
    for (std::size_t i = 0; i < vertices.size(); i++)
        if (isTrim[i]) points.push_back(vertices[i]);
    return points;
}

DamagePiece& DamageTarget::MakePiece(const char* name, MeshData shape) {
    SceneObject& object = SceneObject::Create(name);
    object.MoveTo(GetObject().InScene());
    object.SetLayer(engine::Layers::Index("Piece"));
    const Transform& place = GetTransform();
    object.GetTransform().SetPose(place.Position(), place.Rotation());
    object.GetTransform().SetLocalScale(place.WorldScale());
    ownedObjects.push_back(&object);

    auto& piece = object.Add<DamagePiece>();
    piece.mesh = &Mesh::Create((place.Parent() ? place.Parent()->Name() : "Unknown") + "_DamagePiece", std::move(shape));
    piece.truck = body;
    if (_scrapePaint) piece.scrapeMask = &_scrapePaint->PieceMask();
    if (const auto* own = meshFilter->Get<MeshRenderer>())
        for (Material* material : own->SharedMaterials()) piece.materials.push_back(material);
    return piece;
}

// It opens outwards.
void DamageTarget::MakePanel(DamagePiece& piece, const SeamLine& seam) {
    const Vec3 centre = seam.Centre(), bulk = Normalise(piece.mesh->Data().box.centre - centre);
    const Vec3 fromTruck = GetTransform().DirectionToLocal(GetTransform().PointToWorld(centre) - body->WorldCentreOfMass());
    const Vec3 outwards = Dot(fromTruck, seam.normal) < 0 ? -seam.normal : seam.normal;
    const Vec3 axis = Dot(outwards, Cross(seam.Direction(), bulk)) < 0 ? -seam.Direction() : seam.Direction();
    for (Vec3& point : piece.mesh->Edit(Channels::Points).points) point -= bulk * 0.005f + outwards * 0.002f;  // no gap
    HangPanel(piece, centre, axis, bulk, RegisterSeamAnchor(seam.a, seam.b), -1);
}

void DamageTarget::MakeFlap(DamagePiece& piece, std::vector<TornPiece::Edge> border) {
    Vec3 outwards;
    for (const TornPiece::Edge& edge : border) outwards += edge.normal;
    std::erase_if(border, [](const TornPiece::Edge& edge) { return !edge.onBody; });
    piece.GetTransform().SetParent(&body->GetTransform(), Keep::World);
    auto& flap = piece.GetObject().Add<PeelFlapCloth>();
    flap.Init(border, Normalise(outwards));
    RegisterLivePiece(flap, -1, {});
}

// For what is painted with a picture. The rest keeps its own materials.
Material* DamageTarget::GetTornPieceMaterial() {
    if (_tornPieceMat || !flexMaterial || !flexMaterial->Has(kPrimer)) return _tornPieceMat.Get();
    auto* shader = Assets::Load<Shader>("Truck/PeelFlap");
    if (!shader) {
        static bool warned = false;
        if (!std::exchange(warned, true))
            Log::Warning("[DamageTarget] Truck/PeelFlap missing from build — torn-piece material unavailable");
        return nullptr;
    }
    _tornPieceMat = &Material::Create(*shader);
    RefreshPieceMaterials();
    return _tornPieceMat.Get();
}

void DamageTarget::RefreshPieceMaterials() {
    const auto* renderer = meshFilter ? meshFilter->Get<MeshRenderer>() : nullptr;
    const Material* paint = renderer ? renderer->SharedMaterial() : nullptr;
    if (!paint || !_tornPieceMat) return;
    for (const Property picture : {kPaint, kPrimer}) _tornPieceMat->Set(picture, paint->Get<const Texture*>(picture));
    _tornPieceMat->Set(kColour, paint->Get(kColour, Colour::White()));
}

}  // namespace game
