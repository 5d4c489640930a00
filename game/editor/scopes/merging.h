#pragma once

#include "game/editor/scopes/world_tree.h"

namespace game {

// The tree as it is here, with what a builder has changed, and with what others have put into it meanwhile.
// Always hangs together, whatever two builders have put into each other.
WorldTree Merged(const WorldTree& change, const WorldTree& present);

}  // namespace game
