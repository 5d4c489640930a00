// Pieces that break out of a mesh: they hang from it, or fly off.
#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tearing/panel_hinge.h"

using namespace engine;

namespace game {

static constexpr int kTearGate = 3;  // corners that must break at once
static constexpr std::size_t MaxPendingTears = 8, MaxPeelFlaps = 8;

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

void DamageTarget::Tear(const Hit& hit, DentMode how) {
    const float strength = TearStrength(hit, how);
    std::vector<uint8_t> near(oldVertices.size()), broken(oldVertices.size());
    int destroyCount = 0;
    for (std::size_t i = 0; i < oldVertices.size(); i++) {
        const Vec3 away = oldVertices[i] - hit.position;
        if (Dot(away, away) > damageRadius * damageRadius) continue;
        near[i] = true;
        damage[i] += strength * colors[i].r;  // what the frame holds stays
        if (damage[i] <= maxDamage) continue;
        destroyed[i] = broken[i] = true;
        destroyCount++;
    }
    if (destroyCount < kTearGate) return;
    if (torn.Left().empty()) torn.Prepare(sourceMesh->Data());
    std::vector<uint32_t> piece = torn.Tear(broken, near);
    if (piece.empty()) return;
    trianglesChanged = true;
    _tearRate = std::max(1.8f, 3.5f / (1 + 0.2f * float(++_panelTears)));
    _pendingTears.push_back({std::move(piece), hit.velocity, how.destroyPieces});
    while (!how.destroyPieces && _pendingTears.size() > MaxPendingTears) BuildOldestTear();
}

void DamageTarget::BuildOldestTear() {
    const PendingTear tear = std::move(_pendingTears.front());
    _pendingTears.erase(_pendingTears.begin());

    MeshData data;
    std::vector<int> renamed(vertices.size(), -1);
    const MeshData& whole = sourceMesh->Data();
    double area = 0;
    for (uint32_t corner : tear.corners) {
        if (renamed[corner] < 0) {
            renamed[corner] = int(data.points.size());
            data.points.push_back(currentVertices[corner]);
            data.normals.push_back(whole.normals[corner]);
            if (!whole.uv.empty()) data.uv.push_back(whole.uv[corner]);
            data.colours.push_back(painted && !whole.colours.empty() ? whole.colours[corner] : Colour32(colors[corner]));
        }
        data.indices.push_back(uint32_t(renamed[corner]));
    }
    for (std::size_t i = 0; i + 2 < data.indices.size(); i += 3) {
        const Vec3 a = data.points[data.indices[i]];
        area += Length(Cross(data.points[data.indices[i + 1]] - a, data.points[data.indices[i + 2]] - a)) / 2;
    }

    SceneObject& piece = MakePiece(std::move(data));
    const Mesh& mesh = *piece.Get<MeshFilter>()->SharedMesh();

    // Broad pieces stay on by an edge.
    const Vec3 size = 2 * mesh.Data().box.half;
    const float longest = std::max({size.x, size.y, size.z}), shortest = std::min({size.x, size.y, size.z});
    const bool panel = Length(size) >= 0.42f && size.x + size.y + size.z - longest - shortest >= 0.15f &&
                       float(area) / std::max(longest, 0.05f) >= 0.14f;
    if (panel && body && HangPanel(piece, tear.corners)) return;
    if (tear.destroyPieces) return Destroy(&piece);
    LaunchBreakaway(piece, body.Get(), tear.velocity);
}

SceneObject& DamageTarget::MakePiece(MeshData data) {
    SceneObject& piece = SceneObject::Create("DamagePiece");
    piece.SetLayer(engine::Layers::Index("Piece"));
    const Transform& place = GetTransform();
    piece.GetTransform().SetPose(place.Position(), place.Rotation());
    piece.GetTransform().SetLocalScale(place.WorldScale());
    Mesh& mesh = Mesh::Create(Name() + "_DamagePiece", std::move(data));
    piece.Add<MeshFilter>().SetSharedMesh(&mesh);
    if (const auto* own = meshFilter->Get<MeshRenderer>()) {
        const List<Material*> materials = own->SharedMaterials();
        piece.Add<MeshRenderer>().SetSharedMaterials({materials.data(), materials.size()});
    }
    ownedObjects.push_back(&piece);
    return piece;
}

// By the longest straight stretch of its border that still touches the body.
bool DamageTarget::HangPanel(SceneObject& piece, const std::vector<uint32_t>& corners) {
    const std::vector<uint32_t> rim = torn.Rim(corners);
    if (rim.size() < 4) return false;
    const Bounds box = piece.Get<MeshFilter>()->SharedMesh()->Data().box;
    Vec3 top = currentVertices[rim[0]];
    for (uint32_t corner : rim)
        if (currentVertices[corner].y > top.y) top = currentVertices[corner];
    // The upper border, so that it hangs down, or lies on what is below it.
    Vec3 from = top, to = top;
    for (uint32_t corner : rim) {
        const Vec3 point = currentVertices[corner];
        if (Distance(point, top) > 0.35f) continue;
        if (Distance(point, from) > Distance(from, to)) to = point;
        if (Distance(point, to) > Distance(from, to)) from = point;
    }
    if (Distance(from, to) < 0.08f) return false;
    const Vec3 seam = (from + to) * 0.5f, into = box.centre - seam;
    const Vec3 outwards = GetTransform().DirectionToLocal(GetTransform().PointToWorld(seam) - body->WorldCentreOfMass());
    Vec3 axis = Normalise(to - from);
    if (Dot(outwards, Cross(axis, into)) < 0) axis = -axis;

    HangOn(piece, seam, axis, into);
    return true;
}

void DamageTarget::HangOn(SceneObject& piece, Vec3 seam, Vec3 axis, Vec3 into) {
    std::erase_if(_peelFlaps, [](const Ref<SceneObject>& flap) { return !flap || !flap->Get<PanelHinge>(); });
    if (_peelFlaps.size() >= MaxPeelFlaps) _peelFlaps.front()->Get<PanelHinge>()->BreakAway();
    piece.GetTransform().SetParent(&body->GetTransform(), Keep::World);
    piece.Add<PanelHinge>().Init(*body, seam, axis, into, Random::Shared().Range(2, 4));
    _peelFlaps.push_back(&piece);
}

// A blow near a hanging piece shakes it.
void DamageTarget::ShakePanels(Vec3 point, float speed, float headOn) {
    PanelHinge* nearest = nullptr;
    float distance = kInfinity;
    for (const Ref<SceneObject>& flap : _peelFlaps) {
        auto* hinge = flap ? flap->Get<PanelHinge>() : nullptr;
        const float away = hinge ? Distance(flap->Get<Renderer>()->WorldBounds().centre, point) : kInfinity;
        if (away < distance) nearest = hinge, distance = away;
    }
    if (nearest) nearest->Hit(speed * Random::Shared().Range(18.f, 26.f) * (0.35f + 0.65f * headOn));
}

void DamageTarget::MendTears() {
    for (const Ref<SceneObject>& flap : _peelFlaps)
        if (flap && flap->Get<PanelHinge>()) Destroy(flap.Get());
    _peelFlaps.clear();
    _pendingTears.clear();
    std::ranges::fill(damage, 0.f);
    std::ranges::fill(destroyed, false);
    _panelTears = 0;
    _tearRate = 3.5f;
    if (torn.Left().empty()) return;
    torn.Restore();
    trianglesChanged = true;
}

}  // namespace game
