#pragma once

#include <string_view>
#include <vector>

#include "game/scripting/diagnostic.h"

namespace game {

// What the compiler says of an entry, told so that its author can use it: in lines and columns of the source as they wrote it,
// from the top, and nothing more of a line that can't be read, as it only follows from that.
// The compiler was given the source behind `before` units of the same line, and a brace on a line of its own.
std::vector<ScriptDiagnostic> ForAuthor(std::vector<ScriptDiagnostic> found, std::string_view source, std::size_t before);

}  // namespace game
