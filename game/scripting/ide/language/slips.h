#pragma once

#include "game/scripting/ide/commands.h"
#include "game/scripting/ide/language/analysis.h"

namespace game::scripting {

struct Slip {
    Token at;
    std::string message;
};

// What compiles, yet cannot be meant: types that there are not, and methods that look like those which the game calls but are
// never called.
std::vector<Slip> FindSlips(SourceAnalysis&, const std::vector<IdeEventDescriptor>& events);

}  // namespace game::scripting
