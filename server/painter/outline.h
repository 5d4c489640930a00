#pragma once

#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"

namespace game::painter {

// The corners of closed SVG path data whose commands are M, L, Q, C and Z, with absolute places. y runs down.
std::vector<engine::Vec2> ReadOutline(std::string_view path);

bool IsWithin(const std::vector<engine::Vec2>& outline, engine::Vec2);

// The largest part of the inside that is `aspect` times as wide as high. Of equal ones, that nearest the middle.
engine::Rect RoomWithin(const std::vector<engine::Vec2>& outline, float aspect);

}  // namespace game::painter
