#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace game {

// Empties the lines of a script above `line`, so that it runs from there on. Those that the rest needs stay: what it uses,
// variables with their values, and calls of ScriptTest. All lines keep their numbers.
std::string ScriptFromLine(std::string_view script, int line);

// Lines that begin something and don't wait for it. The test would go on, and might pass before anything was pressed.
std::vector<int> LinesWithoutAwait(std::string_view script);

// With the semicolon that people leave out behind a single expression.
std::string WithItsEnd(std::string script);

}  // namespace game
