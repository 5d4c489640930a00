#pragma once

#include "game/framework/io/json.h"

// Tools that the testers' service defines. Each is a few lines of a tour, which a button of the board plays:
//     {"id":"rich","name":"Give {sum}","category":"Career","script":"bank cash {sum}",
//      "params":[{"key":"sum","type":"list","values":[1000,50000]}]}
// A list gives a button for each value; a "toggle", "slider", "number" or "string" a control of its own, whose value the script gets.
namespace game::ServerTools {

void Set(const Json& tools);  // replaces all earlier tools. Choices in them are kept

}  // namespace game::ServerTools
