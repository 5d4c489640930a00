#include "game/editor/brushes/prop_brushes.h"

#include "engine/core/random.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/placement/asset_drag_activator.h"
#include "game/editor/undo/entity_commands.h"

using namespace engine;

namespace game {

const ScatterBrushPreset::Entry* ScatterBrushPreset::Pick(float share) const {
    const auto weightOf = [](const Entry& entry) { return entry.asset ? std::max(entry.weight, 0.f) : 0; };
    float total = 0, passed = 0;
    for (const Entry& entry : entries) total += weightOf(entry);
    for (const Entry& entry : entries)
        if (weightOf(entry) > 0 && (passed += weightOf(entry)) >= share * total) return &entry;
    return nullptr;
}

const ScatterBrushPreset* PropScatterBrush::Preset() const {
    const auto* option = brushes && !brushKey.empty() ? brushes->TryFind(brushKey) : nullptr;
    return option ? &option->data : nullptr;
}

SpawnableAssetMetadata* PropScatterBrush::Asset() const {
    return (asset ? asset : AssetDragActivatorBase::lastPickedAsset).Get();
}

void PropScatterBrush::OnStrokeBegin() {
    all_ = LevelCost::OfScene(), isFull_ = false;
    const ScatterBrushPreset* preset = Preset();
    if (!preset) return;
    SetSamplesPerDab(preset->perDab);
    SetSpacing(preset->spacing);
    SetSlopeLimit(preset->slopeLimit);
}

bool PropScatterBrush::Accept(const BrushSample& sample) const {
    if (!Preset()) return Asset() && Asset()->IsValid();
    const auto* surface = sample.hit.collider->Get<ISurface>(Where::Above);
    return Preset()->AcceptsSurface(surface ? surface->GetSurfaceData(sample.hit.point).type : SurfaceType::Default);
}

void PropScatterBrush::Paint(const BrushSample& sample) {
    Random& random = Random::Shared();
    const ScatterBrushPreset::Entry* picked = Preset() ? Preset()->Pick(random.Range(0.f, 1.f)) : nullptr;
    const ScatterBrushPreset::Entry entry = picked ? *picked : ScatterBrushPreset::Entry{Asset()};
    if (!entry.asset || !entry.asset->IsValid() || !HasRoomFor(*entry.asset)) return;

    SceneObject& prop = SceneObjectUtils::InstantiateProp(entry.asset->asset, parent.Get());
    SceneObjectUtils::RenameObject(&prop, entry.asset->DisplayName(), false);
    PlacementUtility::PlaceObject(PlacementUtility::ResolverOf(prop, *propPlacer), prop, sample.hit);
    Transform& transform = prop.GetTransform();
    const Quat alignment = entry.alignToGround ? Quat::FromTo(Vec3::Up(), sample.hit.normal) : Quat{};
    transform.SetRotation(alignment * Quat::AngleAxis(randomYaw ? random.Range(0.f, 360.f) : 0, Vec3::Up()));
    transform.SetLocalScale(transform.LocalScale() * random.Range(entry.scaleRange.x, entry.scaleRange.y));
    SceneObjectUtils::ResetObjectPosition(prop);
    if (const auto* entity = prop.Get<RuntimeEditableEntity>())
        UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*entity));
}

// Whether the level has room for another prop. If not, the player is told once in a stroke.
bool PropScatterBrush::HasRoomFor(const SpawnableAssetMetadata& prop) {
    LevelCost one;
    one.Add(prop.asset);
    if (all_.TryAdd(one)) return true;
    if (!std::exchange(isFull_, true)) LevelCost::TellThatAllIsFull();
    return false;
}

void PropEraseBrush::Paint(const BrushSample& sample) {
    std::array<Collider*, 64> room;
    List<Ref<RuntimeEditableEntity>> doomed;  // collected first, since deleting one removes its colliders from the list
    for (const Collider* collider : Physics::Overlap(Volume::Ball(sample.hit.point, radius), room, {.layers = eraseLayers}))
        doomed.push_back(collider->Get<RuntimeEditableEntity>(Where::Above));
    for (const Ref<RuntimeEditableEntity>& entity : doomed)
        if (entity && !entity->GetObject().IsRetired() && entity->EntityCanBeDeleted())
            SceneObjectUtils::DestroyObject(&entity->GetObject(), false);
}

void ScatterBrushPreset::Entry::Describe(Type<Entry>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.ScatterBrushPreset+Entry");
    t.Field("asset", &Entry::asset);
    t.Field("weight", &Entry::weight);
    t.Field("scaleRange", &Entry::scaleRange);
    t.Field("alignToGround", &Entry::alignToGround);
}

void ScatterBrushPreset::Describe(Type<ScatterBrushPreset>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.ScatterBrushPreset");
    t.Field("m_entries", &ScatterBrushPreset::entries);
    t.Field("m_perDab", &ScatterBrushPreset::perDab);
    t.Field("m_spacing", &ScatterBrushPreset::spacing);
    t.Field("m_slopeLimit", &ScatterBrushPreset::slopeLimit);
    t.Field("m_surfaces", &ScatterBrushPreset::surfaces);
}

void ScatterBrushOptions::Describe(Type<ScatterBrushOptions>& t) {
    DescribeOptions(t.Name("VYRGames.RuntimeEditor.Brushes.ScatterBrushOptions"));
}

void PropScatterBrush::Describe(Type<PropScatterBrush>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.PropScatterBrush").Base<EditorBrushTool>();
    t.Field("m_propPlacer", &PropScatterBrush::propPlacer);
    t.Field("m_parent", &PropScatterBrush::parent);
    t.Field("m_randomYaw", &PropScatterBrush::randomYaw);
    t.Field("m_brushes", &PropScatterBrush::brushes);
    t.Field("m_brushKey", &PropScatterBrush::brushKey);
    t.Field("m_asset", &PropScatterBrush::asset);
}

void PropEraseBrush::Describe(Type<PropEraseBrush>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.PropEraseBrush").Base<EditorBrushTool>();
    t.Field("m_eraseLayers", &PropEraseBrush::eraseLayers);
}

}  // namespace game
