#include "game/editor/viewport/group_selection_helper.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/inspector/entity_sections.h"
#include "game/editor/scopes/others_work.h"
#include "game/editor/scopes/tree_changes.h"
#include "game/editor/undo/entity_commands.h"

using namespace engine;

namespace game {
namespace {

// A step of its own in the history, because older steps know the group's pose with its former origin.
class GroupOriginCommand final : public UndoOperation {
public:
    GroupOriginCommand(const Transform& group, Vec3 from)
        : id_(ObjectIdentification::GetIdentifier(group.GetObject())), from_(from), to_(group.Position()) {}
    std::string ToString() const override { return "GroupOriginCommand { id=" + std::to_string(id_) + " }"; }
    void AddObjects(std::set<ObjectId>& into) const override { into.insert(id_); }

private:
    bool TryRedo() override { return MoveOrigin(to_); }
    bool TryUndo() override { return MoveOrigin(from_); }
    bool GiveWayTo(OthersWork& work) override {
        if (work.HasDeleted(id_)) return false;
        if (!work.HasChanged(id_, kPlace) && !work.HasChanged(id_, kOrigin)) return true;
        const Vec3 former = HasBeenUndone() ? to_ : from_;
        if (work.Now(id_)->IsAt(former)) work.SettleOrigin(id_);
        return false;
    }
    bool MoveOrigin(Vec3 to) const {
        const SceneObject* group = ObjectIdentification::TryFind(id_);
        if (!group) return false;
        Transform& origin = group->GetTransform();
        const Vec3 move = to - origin.Position();
        origin.SetPosition(to);
        for (Transform* member : origin.Children()) member->SetPosition(member->Position() - move);
        return true;
    }

    ObjectId id_;
    Vec3 from_, to_;
};

void CentreOnMembers(Transform* group) {
    auto* control = group ? group->Get<GroupInspectorControl>() : nullptr;
    if (!control) return;
    const Vec3 from = group->Position();
    control->UpdateCenterOnChildrenChanged();
    if (group->Position() != from) UndoManager::PushAction(std::make_shared<GroupOriginCommand>(*group, from));
}

}  // namespace

namespace Grouping {

void Reparent(SceneObject& object, Transform* parent) {
    Transform* const former = object.GetTransform().Parent();
    UndoManager::PushAction(EntityReparentedCommand::Reparent(object, parent));
    CentreOnMembers(former);
    CentreOnMembers(parent);
}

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
        // the group lies in this object, which can't go into itself
        if (!object || group.GetTransform().IsUnder(object->GetTransform())) continue;
        Transform* const former = object->GetTransform().Parent();
        if (former == &group.GetTransform()) continue;
        Reparent(*object, &group.GetTransform());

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

}  // namespace game
