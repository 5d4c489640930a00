#pragma once

#include <exception>
#include <span>

#include "game/framework/io/json.h"
#include "game/scripting/diagnostic.h"

namespace game {

// What is wrong with a script, as testers' programs read it: {"line":3,"column":5,"length":2,"message":"..."}
Json::Map ProblemAt(const SourceLocation&, std::string_view message);
Json::Map ProblemOf(const std::exception_ptr&);             // what was thrown while it ran
Json::List ErrorsAmong(std::span<const ScriptDiagnostic>);  // never empty

}  // namespace game
