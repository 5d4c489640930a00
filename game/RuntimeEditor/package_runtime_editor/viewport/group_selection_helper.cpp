#include "game/RuntimeEditor/package_runtime_editor/viewport/group_selection_helper.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/RuntimeEditor/package_runtime_editor/entities/scene_object_utils.h"
#include "game/RuntimeEditor/package_runtime_editor/undo/entity_commands.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {
namespace Grouping {

bool CanBeReparented(const Ref<SceneObject>& object) {
    if (!object) return false;
    const auto* entity = object->Get<RuntimeEntityBase>();
    return !entity || entity->EntityCanBeReparented();
}

Transform* GetParentForNewGroup(SelectionSet::Objects objects) {
    std::optional<Transform*> common;
    for (const Ref<SceneObject>& object : objects) {
        if (!object) continue;
        if (common && *common != object->GetTransform().Parent()) return nullptr;
        common = object->GetTransform().Parent();
    }
    return common.value_or(nullptr);
}

SceneObject& CreateGroup(SelectionSet::Objects objects, std::string_view name) {
    const auto step = UndoManager::BeginAggregationScope();
    SceneObject& group = RuntimeEditableEntity::CreateEntityGroup(true, GetParentForNewGroup(objects), false).GetObject();
    if (name.find_first_not_of(" \t\r\n") != name.npos) SceneObjectUtils::RenameObject(&group, name);
    AddToGroup(objects, group);
    return group;
}

void AddToGroup(SelectionSet::Objects objects, SceneObject& group) {
    const auto step = UndoManager::BeginAggregationScope();
    for (const Ref<SceneObject>& object : objects) {
        if (!object || group.GetTransform().IsUnder(object->GetTransform())) continue;  // nothing can go into itself
        Transform* const former = object->GetTransform().Parent();
        if (former == &group.GetTransform()) continue;
        UndoManager::PushAction(EntityReparentedCommand::Reparent(*object, &group.GetTransform()));

        const auto* emptied = former && former->Children().empty() ? former->Get<RuntimeEditableEntity>() : nullptr;
        if (emptied && emptied->IsEntityGroup()) SceneObjectUtils::DestroyObject(&former->GetObject(), false);
    }
    Selection::SelectObject(&group);
}

}  // namespace Grouping

void GroupSelectionHelper::GroupSelectedObjects() {
    std::vector<Ref<SceneObject>> members;
    std::ranges::copy_if(Selection::SelectedAncestors(), std::back_inserter(members), &Grouping::CanBeReparented);
    Selection::ClearSelection();
    if (!members.empty()) Grouping::CreateGroup(members);
}

void GroupSelectionHelper::Describe(Type<GroupSelectionHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.GroupSelectionHelper").Base<Behaviour>();
    t.Method("GroupSelectedObjects", &GroupSelectionHelper::GroupSelectedObjects);
}

}  // namespace VYRGames::RuntimeEditor
