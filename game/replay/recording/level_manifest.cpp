#include "game/replay/recording/level_manifest.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "engine/core/utf16.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/render/skinned.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/sprite/part.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/framework/scene/hierarchy.h"
#include "game/levels/objects/breaking/prop_data.h"
#include "game/replay/recording/object_paths.h"

using namespace engine;
using game::RuntimeEditableEntity;

namespace game {
namespace {

bool IsNoScenery(const SceneObject& object) {
    return object.Layer() == Layers::Index("UI") || object.Get<TruckRoot>() || object.Get<ui::canvas::Canvas>() ||
           object.Get<ui::doc::Document>() || object.Get<ui::sprite::Part>();
}

bool IsSeenOrSolid(const SceneObject& object) {
    for (const Renderer* renderer : object.GetAll<Renderer>())
        if (renderer->Enabled() &&
            (dynamic_cast<const MeshRenderer*>(renderer) || dynamic_cast<const SkinnedMeshRenderer*>(renderer)))
            return true;
    return std::ranges::any_of(object.GetAll<Collider>(), [](const Collider* c) { return c->Enabled() && !c->Trigger(); });
}

SceneObject& UnitOf(SceneObject& object) {
    if (const auto* entity = object.Get<RuntimeEditableEntity>(Where::Above); entity && !entity->IsEntityGroup())
        return entity->GetObject();
    if (const auto* prop = object.Get<DamageTargetData>(Where::Above)) return prop->GetObject();
    const Body* const body = object.Get<Body>(Where::Above);
    return body ? body->GetObject() : object;
}

void Collect(SceneObject& object, std::unordered_set<SceneObject*>& units) {
    if (!object.ActiveSelf() || IsNoScenery(object)) return;
    if (IsSeenOrSolid(object)) units.insert(&UnitOf(object));
    for (const Transform* child : object.GetTransform().Children()) Collect(child->GetObject(), units);
}

uint64_t Mix(uint64_t hash, uint32_t value) {
    for (int shift = 0; shift < 32; shift += 8) hash = (hash ^ (value >> shift & 0xFF)) * 0x100000001B3;
    return hash;
}

bool TakeNearest(std::vector<const ReplayLevelObject*>& candidates, const ReplayLevelObject& wanted) {
    auto nearest = candidates.end();
    double least = 0;
    for (auto candidate = candidates.begin(); candidate != candidates.end(); ++candidate) {
        double square = 0, most = 0;
        for (int axis = 0; axis < 3; axis++) {
            const double apart = std::abs(double((*candidate)->cell[axis]) - wanted.cell[axis]);
            square += apart * apart, most = std::max(most, apart);
        }
        if (!wanted.movable && most > ReplayLevelManifest::FixedSlack) continue;
        if (nearest == candidates.end() || square < least) nearest = candidate, least = square;
    }
    if (nearest == candidates.end()) return false;
    candidates.erase(nearest);
    return true;
}

}  // namespace

ReplayLevelManifest ReplayLevelManifest::Capture() {
    std::unordered_set<SceneObject*> units;
    for (SceneObject* root : LoadedRoots())
        if (IsLevelScene(root->InScene())) Collect(*root, units);
    return From(std::vector(units.begin(), units.end()));
}

ReplayLevelManifest ReplayLevelManifest::From(std::span<SceneObject* const> units) {
    ReplayLevelManifest manifest;
    for (SceneObject* unit : units) {
        const Vec3 at = unit->GetTransform().Position() / CellSize;
        manifest.objects.push_back({Hash(Identity(*unit)),
                                    unit->Get<Body>(Where::Above) != nullptr,
                                    {RoundToInt(at.x), RoundToInt(at.y), RoundToInt(at.z)},
                                    unit});
    }
    manifest.Seal();
    return manifest;
}

void ReplayLevelManifest::Seal() {
    std::ranges::sort(objects, {}, [](const ReplayLevelObject& o) {
        return std::tuple(o.key, o.cell[0], o.cell[2], o.cell[1], o.movable);
    });
    fingerprint = 0xCBF29CE484222325;
    for (const ReplayLevelObject& object : objects) {
        fingerprint = Mix(Mix(fingerprint, object.key), object.movable);
        if (!object.movable)
            for (int cell : object.cell) fingerprint = Mix(fingerprint, uint32_t(cell));
    }
}

int ReplayLevelManifest::Diff(const ReplayLevelManifest& recorded, const ReplayLevelManifest& current,
                              std::vector<Ref<SceneObject>>& added) {
    std::map<uint32_t, std::vector<const ReplayLevelObject*>> byKey;
    for (const ReplayLevelObject& object : current.objects) byKey[object.key].push_back(&object);
    int missing = 0;
    for (const ReplayLevelObject& object : recorded.objects) missing += !TakeNearest(byKey[object.key], object);
    for (const auto& [key, left] : byKey)
        for (const ReplayLevelObject* object : left) added.push_back(object->live);
    return missing;
}

std::string ReplayLevelManifest::Identity(const SceneObject& unit) {
    if (const auto* entity = unit.Get<RuntimeEditableEntity>()) {
        const std::string& id = entity->PredefinedObjectId();
        return id.empty() ? "asset:" + entity->AssetData().ToString() : "id:" + id;
    }
    return unit.InScene().Name() + ":" + GetHierarchyPath(unit.GetTransform()).substr(1);
}

// FNV-1a, over the text's units in UTF-16.
uint32_t ReplayLevelManifest::Hash(std::string_view text) {
    uint32_t hash = 0x811C9DC5;
    for (char16_t unit : ToUtf16(text)) hash = (hash ^ unit) * 16777619u;
    return hash;
}

}  // namespace game
