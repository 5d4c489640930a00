#pragma once

#include "game/framework/io/json.h"

// Where on the player's screen there is room. The device is a map of numbers: "width" and "height" in pixels, "safeArea" {x, y, w,
// h} in pixels, "panel" {width, height} in its units, and "reserved", a list of {x, y, w, h} with the game's own controls.
namespace game::AiScreen {

std::string Blocks(const Json::Map& device);       // text for the user's message
std::string FreeCorners(const Json::Map& device);  // a line for each corner; "": the panel is not known

extern const std::string_view LayoutRule;

}  // namespace game::AiScreen
