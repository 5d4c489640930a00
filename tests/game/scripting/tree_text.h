#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game {

// A tree on one line: (kind field field ...), lists in brackets, "-" for what is absent, enumerations by number.
std::string TreeText(const scripting::SyntaxNode* node);

}  // namespace game
