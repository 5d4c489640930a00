#pragma once

#include <string>
#include <vector>

#include "content/make/arena/lane.h"
#include "content/make/arena/terrain.h"

namespace game::make {

// Where the line has gates in bends, besides those of the lane, so that nobody gains by cutting them: metres along the lane.
std::vector<float> BendGates(const Lane&);

// The lines of a scene that fill the RacingLine of an object: from so many metres along the lane to its end, so many to the
// right of its middle, through its gates.
std::string RacingLineIn(const std::string& object, const Lane&, const Terrain&, float from, float right);

}  // namespace game::make
