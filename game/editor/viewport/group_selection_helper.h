#pragma once

#include "engine/scene/behaviour.h"
#include "game/editor/viewport/selection.h"

namespace game {

// Each of these is one undo step, and leaves the group selected. Objects keep their place in the world; a group that loses
// its last member is deleted.
namespace Grouping {

// The parent of all these objects; nullptr: they have different ones
engine::Transform* GetParentForNewGroup(SelectionSet::Objects);
engine::SceneObject& CreateGroup(SelectionSet::Objects, std::string_view name = {});
void AddToGroup(SelectionSet::Objects, engine::SceneObject& group);

// Moves the object to another parent, as part of the caller's undo step. It selects nothing. If the old or new parent is a
// group, its pivot moves to the middle of its members.
void Reparent(engine::SceneObject&, engine::Transform* parent);

bool CanBeReparented(const engine::Ref<engine::SceneObject>&);

}  // namespace Grouping

namespace GroupSelectionHelper {
void GroupSelectedObjects();  // at once, without asking for a name
}

}  // namespace game
