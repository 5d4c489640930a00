#pragma once

#include "content/make/arena/site.h"

namespace game::make {

// All that closes an arena: barriers and the unseen bounds behind them, stands, light towers, screens. Gives the objects
// that show the spectators, as lines to go below the level's crowd.
std::string BuildRing(Site&);

}  // namespace game::make
