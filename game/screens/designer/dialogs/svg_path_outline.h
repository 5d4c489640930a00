#pragma once

#include <string_view>

#include "engine/core/colour.h"
#include "engine/core/maths.h"

namespace engine::ui {
class Painter;
}

namespace game::SvgPathOutline {

// Strokes a path, as SVG writes them, into a room: as large as its view box fits there, and in the middle.
void Paint(engine::ui::Painter&, engine::Vec2 room, std::string_view path, engine::Vec2 viewBox, engine::Colour,
           float width);

}  // namespace game::SvgPathOutline
