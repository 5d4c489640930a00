#pragma once

#include "game/scripting/ide/commands.h"
#include "game/scripting/ide/language/analysis.h"

namespace game::scripting {

struct Slip {
    Token at;
    std::string message;
};

// What compiles, yet cannot be meant: types that there are not, methods that look like those which the game calls but are never
// called, conditions that set what they should compare, and the like.
std::vector<Slip> FindSlips(SourceAnalysis&, const std::vector<IdeEventDescriptor>& events);

}  // namespace game::scripting
