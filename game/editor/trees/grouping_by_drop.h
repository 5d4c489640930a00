#pragma once

#include "game/editor/viewport/selection_set.h"

namespace game {

// The player has dropped objects on one that is no group. Asks whether they shall form a new group or join an existing one.
// Objects that can't be moved are left out, and with fewer than two, it asks nothing.
void ShowCreateGroupDialog(engine::SceneObject& recipient, SelectionSet::Objects dropped);

}  // namespace game
