#pragma once

#include "content/make/arena/site.h"

namespace game::make {

// All that closes an arena: barriers and the unseen bounds behind them, stands, light towers, screens. Gives the objects
// that show the spectators, as lines to go below the level's crowd.
std::string BuildRing(Site&);

// Whether something that is this wide around a place outside of the arena would grow into a stand.
bool ReachesStand(const Site&, Vec2 at, float radius);

}  // namespace game::make
