#pragma once

#include <string>
#include <string_view>

namespace game {

// Empties the lines of a script above `line`, so that it runs from there on. Those that the rest needs stay: what it uses,
// variables with their values, and calls of ScriptTest. All lines keep their numbers.
std::string ScriptFromLine(std::string_view script, int line);

}  // namespace game
