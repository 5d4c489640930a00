#pragma once

#include "game/editor/viewport/selection_set.h"

namespace game {

// Things were dropped on one that is no group: asks whether they all shall form a new group, or join one that there is.
// Those that must stay where they are are left out; with fewer than two it asks nothing.
void ShowCreateGroupDialog(engine::SceneObject& recipient, SelectionSet::Objects dropped);

}  // namespace game
