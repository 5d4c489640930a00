#pragma once

#include <vector>

#include "content/make/body/contour.h"
#include "engine/core/maths.h"

namespace game::make {

using engine::Vec2;

// Lays a surface out flat on a square texture, in charts that are each seen along an axis. No texel is used twice.
struct Unwrapped {
    std::vector<Vec2> uv;     // for each corner of each triangle, 0 to 1
    std::vector<int> charts;  // for each triangle, the number of its chart
    float texelsAMetre = 0;
};
Unwrapped Unwrap(const Surface&, int textureSize);

}  // namespace game::make
