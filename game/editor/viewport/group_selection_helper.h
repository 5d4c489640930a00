#pragma once

#include "engine/scene/behaviour.h"
#include "game/editor/viewport/selection.h"

namespace game {

// Each of these is one undo step, and leaves the group selected. Objects keep their place in the world; a group that loses
// its last member is deleted.
namespace Grouping {

engine::Transform* GetParentForNewGroup(SelectionSet::Objects);  // that of them all; nullptr: they have none in common
engine::SceneObject& CreateGroup(SelectionSet::Objects, std::string_view name = {});
void AddToGroup(SelectionSet::Objects, engine::SceneObject& group);

// For the caller's undo step; it selects nothing. Groups among the two parents move to the middle of their members.
void Reparent(engine::SceneObject&, engine::Transform* parent);

bool CanBeReparented(const engine::Ref<engine::SceneObject>&);

}  // namespace Grouping

namespace GroupSelectionHelper {
void GroupSelectedObjects();  // at once, without asking for a name
}

}  // namespace game
