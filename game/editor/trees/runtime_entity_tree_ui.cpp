#include "game/editor/trees/runtime_entity_tree_ui.h"

#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/selection_operations.h"
#include "game/editor/trees/grouping_by_drop.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/rendering/camera_utility.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {
namespace {

std::vector<Ref<SceneObject>> ObjectsOf(TreeView::Items items) {
    std::vector<Ref<SceneObject>> objects;
    for (const ObjectTreeItemData* item : items) objects.push_back(item->GetObject());
    return objects;
}

float ScreenCoverage(const Bounds& box, const Camera& camera) {
    UnalignedBounds upright;
    upright.box = box;
    const Rect seen = CameraUtility::GetScreenRect(upright.GetCorners(), camera);
    const Vec2 low = ToViewport(seen.Min()), high = ToViewport(seen.Max());
    return (Clamp01(high.x) - Clamp01(low.x)) * (Clamp01(high.y) - Clamp01(low.y));
}

void FocusOnSelectionIfNeeded() {
    auto* cameras = Find::First<SceneEditorCameras>();
    const std::optional<Bounds> box = SceneEditorCameras::TryGetCombinedBounds(Selection::Selected());
    if (!cameras || !box) return;
    const float coverage = ScreenCoverage(*box, cameras->ActiveCamera());
    if (coverage < RuntimeEntityTreeUI::MinScreenCoverage || coverage > RuntimeEntityTreeUI::MaxScreenCoverage)
        cameras->Focus(*box);
}

}  // namespace

void RuntimeEntityTreeUI::OnAwake() {
    using namespace RuntimeEditorEvents;
    RuntimeObjectTreeUI::OnAwake();
    Selection::OnSelectionChanged.Add(this, &RuntimeEntityTreeUI::OnSelectionChanged);
    SelectionOperations::OnRevealGroup.Add(this, &RuntimeEntityTreeUI::OnRevealGroup);
    OnEntityAwoken.Add(this, &RuntimeEntityTreeUI::OnObjectAwoke);
    OnEntityDestroyed.Add(this, &RuntimeEntityTreeUI::OnObjectDestroyed);
    OnEntityReparented.Add(this, &RuntimeEntityTreeUI::OnObjectReparented);
    OnEntityRenamed.Add(this, &RuntimeEntityTreeUI::OnObjectRenamed);
    OnEntityEnabled.Add(this, &RuntimeEntityTreeUI::OnObjectRebind);
    OnEntityDisabled.Add(this, &RuntimeEntityTreeUI::OnObjectRebind);
}

void RuntimeEntityTreeUI::OnStart() {
    List<RuntimeEntityBase*> entities = Find::All<RuntimeEntityBase>(Inactive::Include);
    std::ranges::sort(entities, {}, &Object::InstanceId);  // the oldest first
    for (RuntimeEntityBase* entity : entities) OnObjectAwoke(entity);
}

void RuntimeEntityTreeUI::OnLateUpdate() {
    if (std::exchange(selectionChanged_, false)) TakeOverSelection();
    if (showVisibleOnly_ && showVisibleOnly_->IsDue()) RefreshVisibleOnlyFilter();
    RuntimeObjectTreeUI::OnLateUpdate();
}

// ---- Following the level

ObjectTreeItemData* RuntimeEntityTreeUI::ItemOf(const SceneObject& object) const {
    const auto* entity = object.Get<RuntimeEntityBase>();
    return entity ? TryGetData(entity->InstanceId()) : nullptr;
}

ObjectTreeItemData* RuntimeEntityTreeUI::TryGetParent(const ObjectTreeItemData& item) const {
    const SceneObject* object = item.GetObject();
    for (const Transform* above = object ? object->GetTransform().Parent() : nullptr; above; above = above->Parent())
        if (ObjectTreeItemData* listed = ItemOf(above->GetObject())) return listed;
    return nullptr;
}

void RuntimeEntityTreeUI::OnObjectAwoke(EntityRef entity) {
    auto* viewable = dynamic_cast<IObjectTreeViewable*>(entity.Get());
    if (!viewable || !viewable->CanBeShownInHierarchy()) return;
    ValidationArgs validation;
    validateEntity.Raise(*viewable, validation);
    if (!validation.isInvalid) AddItem(*entity);
}

void RuntimeEntityTreeUI::OnObjectReparented(EntityRef entity) {
    if (showVisibleOnly_) showVisibleOnly_->InvalidateBoundsCache(entity.Id());
    Invalidate();
}

// Lets the search check the new name.
void RuntimeEntityTreeUI::OnObjectRenamed(EntityRef entity) {
    if (ObjectTreeItemData* item = TryGetData(entity.Id())) filterCollection->onItemAdded.Raise(*item);
    Invalidate();
}

void RuntimeEntityTreeUI::OnRevealGroup(RuntimeEditableEntity& group) {
    if (ObjectTreeItemData* item = TryGetData(group.InstanceId())) ExpandAndScrollToItem(*item);
}

int32_t RuntimeEntityTreeUI::CheckObjectDeleteInProgress(const ObjectTreeItemData& item) const {
    if (item.As<DeletedObjectLink>()) return Ref(DeletedObjectLink::CurrentSource()).Id();
    return Ref(DeletedObjectLink::Current()).Id();
}

// ---- The selection

// Called a little after the selection has changed, since events of selected entities may be held back at that moment.
void RuntimeEntityTreeUI::TakeOverSelection() {
    std::vector<ObjectTreeItemData*> items;
    for (const Ref<SceneObject>& object : Selection::Selected())
        if (ObjectTreeItemData* item = object ? ItemOf(*object) : nullptr) items.push_back(item);
    SetSelectedObjects(items);
}

void RuntimeEntityTreeUI::OnUiSelectionChanged(Items items) {
    Selection::SelectObjects(ObjectsOf(items));
    FocusOnSelectionIfNeeded();
}

// ---- Drops

bool RuntimeEntityTreeUI::AllowDragDropItem(const ObjectTreeItemData& item, const ObjectTreeItemData* recipient) const {
    const auto* entity = item.As<RuntimeEditableEntity>();
    return !entity || entity->EntityCanBeReparented() || recipient == TryGetParent(item);
}

bool RuntimeEntityTreeUI::ValidateDragDropAction(ObjectTreeItemData* recipient, Items items) {
    if (RuntimeObjectTreeUI::ValidateDragDropAction(recipient, items)) return true;
    if (recipient->As<RuntimeEditableEntity>()) ShowCreateGroupDialog(*recipient->GetObject(), ObjectsOf(items));
    return false;
}

void RuntimeEntityTreeUI::OnUiItemDrop(ObjectTreeItemData* recipient, Items items) {
    Transform* const parent = recipient ? &recipient->GetObject()->GetTransform() : nullptr;
    const auto step = UndoManager::BeginAggregationScope();
    for (const ObjectTreeItemData* item : items)
        if (TryGetParent(*item) != recipient) Grouping::Reparent(*item->GetObject(), parent);
}

// ---- Only what can be seen

void RuntimeEntityTreeUI::SetShowVisibleOnly(bool on) {
    if (on == ShowVisibleOnly()) return;
    if (on) showVisibleOnly_.emplace();
    else showVisibleOnly_.reset();
    RefreshVisibleOnlyFilter();
}

void RuntimeEntityTreeUI::OnPanelShown(bool shown) {
    if (shown) return;
    if (visibleOnlyToggle) visibleOnlyToggle->SetQuietly(false);
    SetShowVisibleOnly(false);
}

void RuntimeEntityTreeUI::RefreshVisibleOnlyFilter() {
    const bool filters =
        showVisibleOnly_ && showVisibleOnly_->Look(hierarchyPanelRect ? hierarchyPanelRect->Corners()[2].x : 0);
    for (ObjectTreeItemData* item : EnumerateItemsInLookup())
        item->SetHiddenByFilter(VisibleOnScreenFilter::VisibilityFilterKey,
                                filters && !showVisibleOnly_->IsObjectVisibleOptimized(*item));
    OnFilterModified();
}

void RuntimeEntityTreeUI::Describe(Type<RuntimeEntityTreeUI>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.RuntimeEntityTreeUI").Base<RuntimeObjectTreeUI>();
    t.Field("_hierarchyPanelRect", &RuntimeEntityTreeUI::hierarchyPanelRect);
    t.Field("_visibleOnlyToggle", &RuntimeEntityTreeUI::visibleOnlyToggle);
    t.Method("SetShowVisibleOnly", &RuntimeEntityTreeUI::SetShowVisibleOnly);
    t.Method("OnPanelShown", &RuntimeEntityTreeUI::OnPanelShown);
}

}  // namespace game
