#include "game/editor/entities/selection_operations.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/level_cost.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"

using namespace engine;

namespace game {
namespace {

using Objects = std::vector<Ref<SceneObject>>;
using Groups = std::vector<Ref<RuntimeEditableEntity>>;

Objects TakeFromSelection(SelectionSet::Objects which) {
    Objects taken(which.begin(), which.end());
    Selection::ClearSelection();
    return taken;
}

EntityTransformChangeData Shift(SceneObject& object, Vec3 offset) {
    const TransformState before = TransformState::Create(object.GetTransform());
    const TransformSnapshot previous = TransformSnapshot::Capture(object);
    object.GetTransform().SetPosition(before.position + offset);
    SceneObjectUtils::ResetObjectPosition(object);
    UndoManager::PushAction(TransformModificationCommand::Create(object, before));
    return {object.Get<RuntimeEntityBase>(), previous, TransformSnapshot::Capture(object)};
}

Groups FindExistingGroups() {
    Groups groups;
    for (RuntimeEntityBase* entity : SerializationHelper::FindAllEntities())
        if (auto* group = dynamic_cast<RuntimeEditableEntity*>(entity);
            group && group->IsEntityGroup() && group->EntityCanBeReparented())
            groups.push_back(group);
    return groups;
}

Task<> ExpandAndScrollToGroup(Ref<RuntimeEditableEntity> group) {
    co_await Frames(2);
    if (group) SelectionOperations::OnRevealGroup.Raise(*group);
}

void Reveal(RuntimeEditableEntity& group) {
    Selection::SelectObject(&group.GetObject());
    ExpandAndScrollToGroup(&group).Forget();
}

void AskForNewGroup() {
    DialogUtil::ShowTextInputDialog({"New Group", "New Group"},
                                    [](std::string name) { SelectionOperations::CreateNamedGroup(name); },
                                    {.initialValue = "Group",
                                     .placeholder = {"Group name", "Group name"},
                                     .confirmKey = {"Create", "Create"},
                                     .sanitizer = [](std::string name) { return SceneObjectUtils::SanitizeName(name); }});
}

void AskForExistingGroup() {
    std::vector<ListSelectionItem> items;
    for (const auto& group : FindExistingGroups())
        items.push_back({group->Name(), [group] {
                             if (group) SelectionOperations::AddSelectionToGroup(*group);
                         }});
    if (items.empty()) return;
    DialogUtil::ShowListSelectionDialog({"Select Group", "Select Group"},
                                        {"Choose a group to add objects to:", "Choose a group to add objects to:"},
                                        std::move(items));
}

}  // namespace

namespace SelectionOperations {

bool CanAnySelectedObjectBeDeleted() {
    return std::ranges::any_of(Selection::SelectedAncestors(), [](const Ref<SceneObject>& object) {
        const auto* entity = object ? object->Get<RuntimeEditableEntity>() : nullptr;
        return object && (!entity || entity->EntityCanBeDeleted());
    });
}

void DestroySelectedObjects() {
    const Objects doomed = TakeFromSelection(Selection::SelectedAncestors());
    const auto step = UndoManager::BeginAggregationScope();
    for (const auto& object : doomed) SceneObjectUtils::DestroyObject(object.Get(), true);
}

void RestoreSelectedDeletedObjects() {
    const Objects selected = TakeFromSelection(Selection::SelectedAncestors());
    const auto step = UndoManager::BeginAggregationScope();
    for (const auto& object : selected)
        if (auto* link = object ? object->Get<DeletedObjectLink>() : nullptr)
            Selection::AddToSelection(link->RestoreDeletedObject());
}

static bool HasRoomForCopies() {
    LevelCost copies;
    for (const auto& original : Selection::Selected())
        if (original) copies.Add(*original);
    return LevelCost::OfScene().TryAdd(copies);
}

void DuplicateSelectedObjects() {
    if (!HasRoomForCopies()) return LevelCost::TellThatAllIsFull();
    const Objects originals = TakeFromSelection(Selection::Selected());
    const Camera* const view = ViewCamera::Active();
    const Vec3 offset = view ? view->GetTransform().Right() : Vec3::Right();
    const auto step = UndoManager::BeginAggregationScope();
    std::vector<EntityTransformChangeData> moves;
    for (const auto& original : originals) {
        auto* const entity = original ? original->Get<RuntimeEntityBase>() : nullptr;
        if (!entity) continue;
        SceneObject* const clone = entity->EntityCanBeDuplicated() ? entity->DuplicateEntity() : nullptr;
        Selection::AddToSelection(clone ? clone : original.Get());
        if (clone) moves.push_back(Shift(*clone, offset));
    }
    RuntimeEditorEvents::NotifyEntityTransformChanged(moves);
}

void CreateEntityGroup() {
    if (!Selection::AnyObjectsSelected() || FindExistingGroups().empty()) return AskForNewGroup();
    DialogUtil::ShowTwoChoiceAndCancelDialog(
        {"Group Objects", "Group Objects"}, {"Add selected objects to:", "Add selected objects to:"},
        {"New Group", "New Group"}, &AskForNewGroup, {"Existing Group", "Existing Group"}, &AskForExistingGroup);
}

RuntimeEditableEntity& CreateNamedGroup(std::string_view name) {
    const auto step = UndoManager::BeginAggregationScope();
    auto& group = RuntimeEditableEntity::CreateEntityGroup(true, nullptr, Selection::AnyObjectsSelected());
    if (!Trim(name).empty()) SceneObjectUtils::RenameObject(&group.GetObject(), name);
    Reveal(group);
    return group;
}

void AddSelectionToGroup(RuntimeEditableEntity& group) {
    const auto step = UndoManager::BeginAggregationScope();
    Transform& target = group.GetTransform();
    for (const auto& object : TakeFromSelection(Selection::Selected())) {
        if (!object || target.IsUnder(object->GetTransform())) continue;
        const auto* entity = object->Get<RuntimeEntityBase>();
        const Transform* const oldParent = object->GetTransform().Parent();
        if (oldParent == &target || (entity && !entity->EntityCanBeReparented())) continue;
        Grouping::Reparent(*object, &target);

        const auto* left = oldParent && oldParent->Children().empty() ? oldParent->Get<RuntimeEditableEntity>() : nullptr;
        if (left && left->IsEntityGroup()) SceneObjectUtils::DestroyObject(&left->GetObject(), false);
    }
    Reveal(group);
}

}  // namespace SelectionOperations

void DeleteSelectionHelper::OnStart() {
    if (!onSelectionDeletableChanged.HasWired()) return;
    Selection::OnSelectionChanged.Add(this, &DeleteSelectionHelper::Evaluate);
    // The opposite, so that Evaluate reports the first state
    lastEvaluatedDeletableState_ = !SelectionOperations::CanAnySelectedObjectBeDeleted();
    Evaluate();
}

void DeleteSelectionHelper::Evaluate() {
    const bool deletable = SelectionOperations::CanAnySelectedObjectBeDeleted();
    if (std::exchange(lastEvaluatedDeletableState_, deletable) != deletable) onSelectionDeletableChanged.Raise(deletable);
}

void DeleteSelectionHelper::Describe(Type<DeleteSelectionHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.DeleteSelectionHelper").Base<Behaviour>();
    t.Field("m_onSelectionDeletableChanged", &DeleteSelectionHelper::onSelectionDeletableChanged);
    t.Method("DestroySelectedObjects", [](DeleteSelectionHelper&) { SelectionOperations::DestroySelectedObjects(); });
    t.Method("RestoreSelectedDeletedObjects",
             [](DeleteSelectionHelper&) { SelectionOperations::RestoreSelectedDeletedObjects(); });
}

}  // namespace game
