#pragma once

#include <exception>
#include <span>

#include "engine/core/task.h"
#include "game/framework/io/json.h"
#include "game/scripting/diagnostic.h"

namespace game {

// What is wrong with a script, as testers' programs read it: {"line":3,"column":5,"length":2,"message":"..."}
Json::Map ProblemAt(const SourceLocation&, std::string_view message);
Json::Map ProblemOf(const std::exception_ptr&);             // what was thrown while it ran
Json::List ErrorsAmong(std::span<const ScriptDiagnostic>);  // never empty

// Scripts act through the host of their level's mode. Where the player's race has none, call this before a tester's lines run:
// they count as a mod of it then, and what they did lasts until it ends, or the player gets another truck.
engine::Task<> JoinTheRace();

}  // namespace game
