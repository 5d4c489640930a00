#pragma once

#include <set>
#include <string>

#include "engine/core/maths.h"
#include "game/framework/io/json.h"

namespace engine {
class SceneObject;
}

// What a player sees of the interface, for programs and people that look in from outside. Main thread.
namespace game {

// All that documents show and that can be pressed or read, and what it lies on: name, type, text, whether it can be seen, pressed
// and reached, and its place in shares of the screen from the upper left.
Json::List InterfaceOnScreen();
std::string DescribeInterface();  // a line for each: [Toggle:On] "Shadows" /options/shadows

// The names of all panels that the player can see now.
std::set<std::string> ScreensShown();
std::string PanelAt(engine::Vec2 place);  // name of the panel that the element at this place belongs to; empty: it has none

// Adds what InterfaceOnScreen tells of elements to the facts about an object, if that is a control on a canvas.
void AddElementInfo(Json::Map& node, engine::SceneObject&);

}  // namespace game
