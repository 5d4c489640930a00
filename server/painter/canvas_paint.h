#pragma once

#include <string>

#include "engine/render/image.h"

namespace game::painter {

// Paints the lines of a recipe on a flat picture, as if it were a truck's right side: from -width to width, and from 0 to
// 1.4 m.
engine::Image PaintFlat(const std::string& lines, int pixelsWide, int pixelsHigh, float width);

// Paints a picture for a tyre: its left half is for the inner wall, its right half for the outer one, and the edge of each
// half for the tread.
engine::Image PaintRound(const std::string& lines, int size);

}  // namespace game::painter
