#pragma once

#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"

namespace game::painter {

// The corners of closed SVG path data with the commands M, L, Q, C and Z and absolute coordinates. y points down.
std::vector<engine::Vec2> ReadOutline(std::string_view path);

bool IsWithin(const std::vector<engine::Vec2>& outline, engine::Vec2);

// The largest rectangle inside the outline that is `aspect` times as wide as high. Of equally large ones, the one nearest to
// the middle.
engine::Rect RoomWithin(const std::vector<engine::Vec2>& outline, float aspect);

}  // namespace game::painter
