#pragma once

#include "game/replay/director/cutting/direction.h"

namespace game::directing {

// Fills the edit's camera regions from start to end, without a gap: an opening, the picked moments with fillers between
// them, a closing master shot, and the crowd.
void LayShots(Direction&);

}  // namespace game::directing
