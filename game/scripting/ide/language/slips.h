#pragma once

#include "game/scripting/ide/commands.h"
#include "game/scripting/ide/language/analysis.h"

namespace game::scripting {

struct Slip {
    Token at;
    std::string message;
};

// Code that compiles but is probably a mistake: unknown types, methods whose names look like those that the game calls,
// conditions that assign instead of comparing, and the like.
std::vector<Slip> FindSlips(SourceAnalysis&, const std::vector<IdeEventDescriptor>& events);

}  // namespace game::scripting
