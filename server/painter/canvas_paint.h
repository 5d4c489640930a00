#pragma once

#include <string>

#include "engine/render/image.h"

namespace game::painter {

// Lays the lines of a recipe on a flat picture, as if it were a truck's right side: from -width to width, and from 0 to 1.4 m.
engine::Image PaintFlat(const std::string& lines, int pixelsWide, int pixelsHigh, float width);

// The same around a tyre: the left half of the picture shows its inner wall, the right half its outer one, and the rim of each
// half of the tread.
engine::Image PaintRound(const std::string& lines, int size);

}  // namespace game::painter
