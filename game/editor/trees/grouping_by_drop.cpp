#include "game/editor/trees/grouping_by_drop.h"

#include "engine/scene/find.h"
#include "game/editor/entities/selection_operations.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;
using game::DialogUtil;

namespace game {
namespace {

using Objects = std::vector<Ref<SceneObject>>;

LanguageKey Text(const char* english) { return {english, english}; }

Objects CollectObjectsForGrouping(SceneObject& recipient, SelectionSet::Objects dropped) {
    Objects objects{&recipient};
    objects.insert(objects.end(), dropped.begin(), dropped.end());
    std::erase_if(objects, std::not_fn(&Grouping::CanBeReparented));
    return objects;
}

Objects FindExistingGroups() {
    Objects groups;
    for (const RuntimeEditableEntity* entity : Find::All<RuntimeEditableEntity>(Inactive::Include))
        if (entity->IsEntityGroup() && entity->CanBeShownInHierarchy() && entity->EntityCanBeSaved() &&
            entity->EntityCanBeReparented())
            groups.push_back(&entity->GetObject());
    std::ranges::sort(groups);
    return groups;
}

void CreateGroupFromDropWithName(Objects objects, std::string_view name) {
    std::erase_if(objects, [](const Ref<SceneObject>& object) { return !object; });
    if (objects.size() < 2) return;
    SelectionOperations::OnRevealGroup.Raise(*Grouping::CreateGroup(objects, name).Get<RuntimeEditableEntity>());
}

void CreateGroupFromDrop(const Objects& objects) {
    DialogUtil::ShowTextInputDialog(
        Text("New Group"), [objects](std::string name) { CreateGroupFromDropWithName(objects, name); },
        {.initialValue = "Group", .placeholder = Text("Group name"), .confirmKey = Text("Create")});
}

void ShowExistingGroupSelectionDialog(const Objects& objects) {
    std::vector<ListSelectionItem> choices;
    for (const Ref<SceneObject>& group : FindExistingGroups())
        choices.push_back({group->Name(), [objects, group] {
                               if (group) Grouping::AddToGroup(objects, *group);
                           }});
    DialogUtil::ShowListSelectionDialog(Text("Select Group"), Text("Choose a group to add objects to:"), std::move(choices));
}

}  // namespace

void ShowCreateGroupDialog(SceneObject& recipient, SelectionSet::Objects dropped) {
    const Objects objects = CollectObjectsForGrouping(recipient, dropped);
    if (objects.size() < 2) return;
    if (FindExistingGroups().empty()) return CreateGroupFromDrop(objects);
    DialogUtil::ShowTwoChoiceAndCancelDialog(
        Text("Group Objects"), Text("How would you like to group these objects?"), Text("New Group"),
        [objects] { CreateGroupFromDrop(objects); }, Text("Existing Group"),
        [objects] { ShowExistingGroupSelectionDialog(objects); });
}

}  // namespace game
