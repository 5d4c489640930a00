#pragma once

#include <string>

#include "game/framework/io/json.h"

namespace game {

// A program's action as a line of a test, such as: await ActionExecutor.Click(new Search().Text("PLAY"));
// Empty for one that only looks at the game. One that scripts don't know in this form becomes a remark with the whole request.
std::string ScriptLineOf(const Json::Map& action);

}  // namespace game
