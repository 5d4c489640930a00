#pragma once

#include "game/scripting/syntax/declarations.h"

namespace VYRGames::Scripting {

// A tree on one line: (kind field field ...), lists in brackets, "-" for what is absent, enumerations by number.
std::string TreeText(const Syntax::SyntaxNode* node);

}  // namespace VYRGames::Scripting
