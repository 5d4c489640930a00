#include "game/driving/damage/dented_mesh.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/core/time.h"
#include "engine/render/frame.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/crumple.h"
#include "game/driving/damage/mesh_state.h"

using namespace engine;

namespace game {

static constexpr float kStill = 1e-10f;  // square of a distance: smaller moves are ignored
static constexpr float kUnknown = 9;     // no fold: those are from -1 to 1
static const Property kHighDetail{"_HighDetail"};

static float Squared(Vec3 v) { return Dot(v, v); }

bool DentedMesh::HighDetail() { return Shader::Globals().Get(kHighDetail, 1.f) > 0.5f; }

void DentedMesh::Copy() {
    const MeshData& data = sourceMesh->Data();
    const std::size_t corners = data.points.size();
    mesh = &settings.meshFilter->OwnMesh();
    if (settings.usePieces) torn.Prepare(data);
    shading.Prepare(data);
    oldVertices = vertices = currentVertices = data.points;
    folds_.assign(corners, kUnknown);
    MakeBlocks();
    vertVelocity.assign(corners, {});
    for (auto* numbers : {&deform, &damage}) numbers->assign(corners, 0);
    for (auto* flags : {&totalDamage, &destroyed, &animateVerticeAdded}) flags->assign(corners, false);

    const bool painted = settings.painted;
    originalColors.assign(corners, Colour32(255, 255, 255));
    if (data.colours.size() == corners && !painted) originalColors = data.colours;
    for (std::size_t i = 0; painted && i < data.uv2.size(); i++) originalColors[i] = Colour32(Colour{data.uv2[i].x, 1, 1});
    for (Colour32& colour : originalColors) colour.a = 255;
    colors.assign(originalColors.begin(), originalColors.end());
}

void DentedMesh::MakeBlocks() {
    constexpr float kRounding = 1e-3f;
    blocks_.clear();
    for (std::size_t first = 0; first < oldVertices.size(); first += kBlock) {
        const std::span corners = std::span(oldVertices).subspan(first, std::min(kBlock, oldVertices.size() - first));
        Block block{Bounds::Around(corners).centre, 0};
        for (const Vec3 corner : corners) block.radius = std::max(block.radius, Distance(corner, block.middle) + kRounding);
        blocks_.push_back(block);
    }
}

void DentedMesh::NoteStray(std::size_t corner) {
    strayed_ = std::max(strayed_, Distance(vertices[corner], oldVertices[corner]));
}

float DentedMesh::FoldAt(std::size_t corner) {
    float& fold = folds_[corner];
    if (fold == kUnknown) fold = CrumpledDent::FoldAt(oldVertices[corner]);
    return fold;
}

// ---- A dent, and how it comes to be seen

bool DentedMesh::Dent(const Hit& hit, DentMode how) {
    const DentSettings& set = settings;
    const float force = std::clamp(hit.power, 0.f, set.maxSingleForce), signedForce = how.reverse ? -force : force;
    const Falloff dent(set.deformRadius, toWorld), wear(set.decalRadius, toWorld), flex(set.flexRadius, toWorld);
    const CrumpledDent crumpled(hit.position, hit.direction, set.deformRadius);
    const float floor = set.lowestPoint + set.stopAtLowestPointOffset;
    const float reach = std::max(1.25f * dent.reach, set.useFlex ? flex.reach : 0);
    bool didDamage = false;

    EachNear(hit.position, reach, [&](std::size_t i) {
        const Vec3 away = oldVertices[i] - hit.position;
        const float squared = Dot(away, away);
        if (squared > reach * reach) return;
        const float distance = std::sqrt(squared);
        Colour& colour = colors[i];
        if (set.useFlex && distance <= flex.reach) colour.b -= flex.At(distance) * signedForce * 10;
        (set.chassisDamage ? colour.a : colour.g) -= wear.At(distance) * signedForce * 5;
        swapColours = true;

        if (distance > dent.reach || deform[i] >= set.maxDeform) return;
        const float amount = std::clamp(dent.At(distance) * force * colour.r, 0.f, set.maxDeform - deform[i]);
        if (amount <= 0) return;
        totalDamage[i] = true;
        deform[i] += amount;
        const Vec3 before = vertices[i];
        if (!set.stopAtLowestPoint || oldVertices[i].y > floor) {
            vertices[i] += crumpled.Offset(oldVertices[i], amount * toLocal, FoldAt(i));
            if (set.stopAtLowestPoint)
                vertices[i].y = std::min(std::max(vertices[i].y, CrushedHeight(oldVertices[i], floor)), oldVertices[i].y);
        }
        const Vec3 moved = vertices[i] - before;
        NoteStray(i);
        if (Dot(moved, moved) <= kStill) return;
        animateVerticeAdded[i] = didDamage = true;
        if (set.burstSpring && !how.bypassAnimation)
            vertVelocity[i] += hit.direction * (amount * set.burstImpulse * toLocal);
    });
    return didDamage;
}

float DentedMesh::EaseShare() const { return 1 - std::exp(-std::max(settings.crushEaseRate, 0.01f) * Time::Delta()); }

bool DentedMesh::IsSeen() const {
    const auto* renderer = settings.meshFilter->Get<Renderer>();
    return renderer && renderer->IsVisible();
}

// Most corners are at rest.
std::size_t DentedMesh::NextMoving(std::size_t from) const {
    const uint8_t* const flags = animateVerticeAdded.data();
    const void* const found = std::memchr(flags + from, true, vertices.size() - from);
    return found ? std::size_t(static_cast<const uint8_t*>(found) - flags) : vertices.size();
}

void DentedMesh::NoteShown(std::size_t first, std::size_t end) {
    firstShown_ = firstShown_ < endShown_ ? std::min(firstShown_, first) : first;
    endShown_ = std::max(endShown_, end);
}

bool DentedMesh::Ease(float share) {
    animating = false;
    bool moved = false;
    const float seconds = std::min(Time::Delta(), 0.033f);
    const float damping = std::exp(-std::max(settings.springDamping, 0.f) * seconds);
    for (std::size_t i = NextMoving(0); i < vertices.size(); i = NextMoving(i + 1)) {
        moved = true;
        NoteShown(i, i + 1);
        animateVerticeAdded[i] = MoveCorner(i, seconds, damping, share);
        if (animateVerticeAdded[i]) animating = true;
    }
    return moved;
}

bool DentedMesh::MoveCorner(std::size_t i, float seconds, float damping, float ease) {
    const Vec3 left = vertices[i] - currentVertices[i];
    if (!animationBypassed && settings.burstSpring && !ridden) {
        Vec3& velocity = vertVelocity[i];
        velocity = (velocity + left * (settings.springStiffness * seconds)) * damping;
        currentVertices[i] += velocity * seconds;
        if (Dot(left, left) >= 1e-8f || Dot(velocity, velocity) >= 1e-8f) return true;
    } else if (!animationBypassed) {
        const float step = ridden ? Length(left) * ease : Time::Delta() * std::max(settings.animateSpeed, 1.f);
        currentVertices[i] = MoveTowards(currentVertices[i], vertices[i], step);
        if (!Near(currentVertices[i], vertices[i])) return true;
    }
    currentVertices[i] = vertices[i];
    vertVelocity[i] = {};
    return false;
}

void DentedMesh::Upload() {
    MeshData& data = mesh->Edit(Channels::Points | Channels::Normals);
    std::copy(currentVertices.begin() + std::ptrdiff_t(firstShown_), currentVertices.begin() + std::ptrdiff_t(endShown_),
              data.points.begin() + std::ptrdiff_t(firstShown_));
    firstShown_ = endShown_ = 0;
    // New normals take half the time of a dent, and only matter if somebody sees them
    const bool isDrawn = !Graphics::Facts().name.empty();
    if (isDrawn && !(animating && Unwatched::SkipsScreen())) shading.Turn(currentVertices, data.normals);
    if (!animating) mesh->RecalculateBox();
    if (trianglesChanged) mesh->Edit(Channels::Indices).indices = torn.Left();
    trianglesChanged = false;
    if (!std::exchange(swapColours, false) || settings.painted || !isDrawn) return;
    std::vector<Colour32>& shown = mesh->Edit(Channels::Colours).colours;
    shown.resize(colors.size());
    std::ranges::transform(colors, shown.begin(), [](Colour c) { return Colour32(c); });
    if (flexMaterial) flexMaterial->SetKeyword("_DAMAGED", true);  // until then, the shader leaves out all that shows damage
}

void DentedMesh::Restore() {
    vertices = currentVertices = oldVertices;
    NoteShown(0, vertices.size());
    strayed_ = 0;
    std::ranges::fill(vertVelocity, Vec3());
    for (auto* numbers : {&deform, &damage}) std::ranges::fill(*numbers, 0.f);
    for (auto* flags : {&totalDamage, &destroyed, &animateVerticeAdded}) std::ranges::fill(*flags, false);
    for (std::size_t i = 0; i < colors.size(); i++) {
        if (settings.useDecal || settings.useFlex) colors[i] = Colour::White();
        colors[i].a = 1;
        colors[i].g = float(originalColors[i].g) / 255;
    }
    torn.Restore();
    trianglesChanged = !torn.Left().empty();
    animating = false;
    if (!mesh) return;
    swapColours = true;
    Upload();
    if (!flexMaterial) return;
    const auto sharesPaint = [&](const Ref<SceneObject>& piece) {  // what has fallen off stays as battered as it was
        const auto* renderer = piece ? piece->Get<Renderer>() : nullptr;
        return renderer && renderer->SharedMaterial() == flexMaterial.Get();
    };
    flexMaterial->SetKeyword("_DAMAGED", std::ranges::any_of(pieces, sharesPaint));
}

// ---- Questions

float DentedMesh::Total() const {
    const auto damaged = float(std::ranges::count(totalDamage, true) + std::ranges::count(destroyed, true));
    return damaged / (2 * float(totalDamage.size()));
}

MeshData DentedMesh::Shape() {
    const MeshData& whole = sourceMesh->Data();
    MeshData now;
    now.points = vertices;
    now.normals = whole.normals;
    shading.Turn(vertices, now.normals);
    now.uv = whole.uv;
    now.parts = whole.parts;
    if (settings.painted) now.colours = whole.colours;
    else std::ranges::transform(colors, std::back_inserter(now.colours), [](Colour c) { return Colour32(c); });
    return now;
}

std::optional<std::size_t> DentedMesh::NearestCorner(Vec3 point, float square) const {
    std::optional<std::size_t> nearest;
    for (std::size_t first = 0; const Block& block : blocks_) {
        const std::size_t end = std::min(first + kBlock, vertices.size());
        if (const float far = block.radius + strayed_ + std::sqrt(square); Squared(block.middle - point) <= far * far)
            for (std::size_t i = first; i < end; i++)
                if (const float away = Squared(vertices[i] - point); away < square) square = away, nearest = i;
        first = end;
    }
    return nearest;
}

std::vector<uint32_t> DentedMesh::NearestBodyVertices(Vec3 point, std::size_t most) const {
    std::vector<uint32_t> nearest;
    const auto away = [&](uint32_t i) { return Squared(vertices[i] - point); };
    for (uint32_t i = 0; i < vertices.size(); i++) {
        if (destroyed[i] || (nearest.size() == most && away(i) >= away(nearest.back()))) continue;
        nearest.insert(std::ranges::upper_bound(nearest, away(i), {}, away), i);
        if (nearest.size() > most) nearest.pop_back();
    }
    return nearest;
}

bool DentedMesh::IsOverHole(Vec3 worldPoint, float radius) const {
    const Vec3 point = Place().PointToLocal(worldPoint);
    bool overHole = false;
    for (std::size_t i = 0; i < vertices.size(); i++) {
        if (Squared((destroyed[i] ? oldVertices[i] : vertices[i]) - point) > radius * radius) continue;
        if (!destroyed[i]) return false;
        overHole = true;
    }
    return overHole;
}

// ---- Mesh states

static uint8_t Quant(float share) { return uint8_t(std::clamp(RoundToInt(share * 255), 0, 255)); }

// Tells whether a record belongs to a mesh, without reading all of it.
static uint32_t MeshFingerprint(const std::vector<Vec3>& rest) {
    const std::size_t step = std::max<std::size_t>(rest.size() / 64, 1);
    uint32_t hash = 0x811C9DC5;
    for (std::size_t i = 0; i < rest.size(); i += step)
        for (float part : {rest[i].x, rest[i].y, rest[i].z}) hash = (hash ^ uint32_t(RoundToInt(part * 1000))) * 16777619u;
    return hash;
}

bool DentedMesh::Fits(const MeshBlock& block) const {
    const std::vector<Vec3>& rest = sourceMesh->Data().points;
    return int32_t(rest.size()) == block.vertCount && MeshFingerprint(rest) == block.fingerprint;
}

void DentedMesh::Write(MeshBlock& block) const {
    block.vertCount = int32_t(oldVertices.size());
    block.fingerprint = MeshFingerprint(oldVertices);
    float range = 0.0001f;
    for (std::size_t i = 0; i < vertices.size(); i++) {
        const Vec3 moved = vertices[i] - oldVertices[i];
        range = std::max({range, std::abs(moved.x), std::abs(moved.y), std::abs(moved.z)});
    }
    block.offsetRange = range;
    const auto offset = [&](float part) { return Quant(part / range * 0.5f + 0.5f); };
    for (int32_t i = 0; i < block.vertCount; i++) {
        const auto at = std::size_t(i);
        const Vec3 moved = vertices[at] - oldVertices[at];
        if (Dot(moved, moved) >= 1e-8f) block.moved.push_back({i, offset(moved.x), offset(moved.y), offset(moved.z)});
        if (damage[at] > 0.001f) block.damaged.push_back({i, Quant(damage[at] / settings.maxDamage)});
        if (destroyed[at]) block.destroyed.push_back(i);
        const Colour now = colors[at];
        if (std::abs(now.g - float(originalColors[at].g) / 255) > 0.004f || now.a < 0.996f)
            block.worn.push_back({i, Quant(now.g), Quant(now.a)});
    }
    for (std::size_t i = 0; i + 2 < torn.Left().size(); i += 3)
        if (torn.IsTorn(i)) block.torn.push_back(int32_t(i));
}

void DentedMesh::Read(const MeshBlock& block) {
    const auto inside = [&](int32_t index) { return index >= 0 && std::size_t(index) < oldVertices.size(); };
    const auto offset = [&](uint8_t part) { return (float(part) / 255 * 2 - 1) * block.offsetRange; };
    for (const auto& [index, x, y, z] : block.moved) {
        if (!inside(index)) continue;
        const Vec3 moved{offset(x), offset(y), offset(z)};
        currentVertices[std::size_t(index)] = vertices[std::size_t(index)] = oldVertices[std::size_t(index)] + moved;
        deform[std::size_t(index)] = Length(moved);
        NoteStray(std::size_t(index));
        totalDamage[std::size_t(index)] = true;
    }
    for (const auto& [index, value] : block.damaged)
        if (inside(index)) damage[std::size_t(index)] = settings.maxDamage * float(value) / 255;
    for (int32_t index : block.destroyed)
        if (inside(index)) destroyed[std::size_t(index)] = true;
    for (const auto& [index, g, a] : block.worn)
        if (inside(index)) colors[std::size_t(index)].g = float(g) / 255, colors[std::size_t(index)].a = float(a) / 255;
    NoteShown(0, vertices.size());
    torn.TakeOut(block.torn);
    trianglesChanged = settings.usePieces && !block.torn.empty();
    swapColours = true;
    deformSeq++;
    Upload();
}

}  // namespace game
