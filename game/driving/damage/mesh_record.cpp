// The exact shape of a damaged mesh, to keep and to put back.
#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/scene/mesh.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/mesh_state.h"

using namespace engine;

namespace game {

static uint8_t Quant(float share) { return uint8_t(std::clamp(RoundToInt(share * 255), 0, 255)); }

// Tells whether a record belongs to this mesh, without reading all of it.
static uint32_t MeshFingerprint(const std::vector<Vec3>& rest) {
    const std::size_t step = std::max<std::size_t>(rest.size() / 64, 1);
    uint32_t hash = 0x811C9DC5;
    for (std::size_t i = 0; i < rest.size(); i += step)
        for (float part : {rest[i].x, rest[i].y, rest[i].z}) hash = (hash ^ uint32_t(RoundToInt(part * 1000))) * 16777619u;
    return hash;
}

Bytes DamageTarget::SerializeMeshState(Targets targets) {
    std::vector<MeshBlock> blocks;
    for (const DamageTarget* target : targets)
        if (target && target->mesh) blocks.push_back(target->WriteMeshBlock());
    return PackMeshState(blocks);
}

MeshBlock DamageTarget::WriteMeshBlock() const {
    MeshBlock block;
    block.childId = childId;
    block.vertCount = int32_t(oldVertices.size());
    block.fingerprint = MeshFingerprint(oldVertices);
    block.panelTears = _panelTears;
    block.tearRate = _tearRate;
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
        if (damage[at] > 0.001f) block.damaged.push_back({i, Quant(damage[at] / maxDamage)});
        if (destroyed[at]) block.destroyed.push_back(i);
        const Colour now = colors[at];
        if (std::abs(now.g - float(originalColors[at].g) / 255) > 0.004f || now.a < 0.996f)
            block.worn.push_back({i, Quant(now.g), Quant(now.a)});
    }
    for (std::size_t i = 0; i + 2 < torn.Left().size(); i += 3)
        if (torn.IsTorn(i)) block.torn.push_back(int32_t(i));
    WriteHangingPanels(block);
    return block;
}

// All or nothing: a record of another mesh changes none of them.
bool DamageTarget::TryApplyMeshState(const DamageInfo& info, Targets targets) {
    if (info.meshState.empty()) return false;
    const auto blocks = UnpackMeshState(info.meshState);
    if (!blocks) return false;
    std::vector<DamageTarget*> found;
    for (const MeshBlock& block : *blocks) {
        const auto target = std::ranges::find_if(
            targets, [&](const DamageTarget* one) { return one && one->started && one->childId == block.childId; });
        if (target == targets.end() || std::ranges::count(found, *target)) return false;
        const std::vector<Vec3>& rest = (*target)->sourceMesh->Data().points;
        if (int32_t(rest.size()) != block.vertCount || MeshFingerprint(rest) != block.fingerprint) return false;
        found.push_back(*target);
    }
    for (std::size_t i = 0; i < found.size(); i++) found[i]->ApplyMeshBlock((*blocks)[i]);
    for (DamageTarget* target : targets)
        if (target) target->LoadScrapeSaveData(info.scrapeStamps);
    return true;
}

void DamageTarget::ApplyMeshBlock(const MeshBlock& block) {
    if (!Prepare()) return;
    const auto inside = [&](int32_t index) { return index >= 0 && std::size_t(index) < oldVertices.size(); };
    const auto offset = [&](uint8_t part) { return (float(part) / 255 * 2 - 1) * block.offsetRange; };
    _panelTears = std::clamp(block.panelTears, 0, 1 << 20);
    _tearRate = std::clamp(block.tearRate, 0.f, 3.5f);
    for (const auto& [index, x, y, z] : block.moved) {
        if (!inside(index)) continue;
        const Vec3 moved{offset(x), offset(y), offset(z)};
        currentVertices[std::size_t(index)] = vertices[std::size_t(index)] = oldVertices[std::size_t(index)] + moved;
        deform[std::size_t(index)] = Length(moved);
        totalDamage[std::size_t(index)] = true;
    }
    for (const auto& [index, value] : block.damaged)
        if (inside(index)) damage[std::size_t(index)] = maxDamage * float(value) / 255;
    for (int32_t index : block.destroyed)
        if (inside(index)) destroyed[std::size_t(index)] = true;
    for (const auto& [index, g, a] : block.worn)
        if (inside(index)) colors[std::size_t(index)].g = float(g) / 255, colors[std::size_t(index)].a = float(a) / 255;
    torn.TakeOut(block.torn);
    trianglesChanged = usePieces && !block.torn.empty();
    swapColours = true;
    _deformSeq++;
    Upload();
    if (flexMaterial && body && !(block.moved.empty() && block.destroyed.empty())) _rattleArmed = true;
    for (const MeshBlock::Panel& panel : block.panels) _pendingReplayPanels.push_back({panel});
    if (Busy()) SetEnabled(true);
}

}  // namespace game
