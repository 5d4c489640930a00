#pragma once

#include <string_view>
#include <vector>

#include "game/scripting/diagnostic.h"

namespace game {

// Rewrites compiler messages for the author of an entry: lines and columns count in the source as they wrote it, and a line
// that can't be read gives only its first message, since the others only follow from that. Before the source, the compiler
// got `before` more units on the same line; after it, a line with a brace.
std::vector<ScriptDiagnostic> ForAuthor(std::vector<ScriptDiagnostic> found, std::string_view source, std::size_t before);

}  // namespace game
