#pragma once

#include <set>

#include "game/scripting/binding/type_resolver.h"
#include "game/scripting/vm/program.h"

namespace game::scripting {

// Turns a lowered unit into the classes and chunks of a program. A fault of the script becomes a diagnostic, and the work
// goes on, unless the script is too large. A program with errors must not run.
struct Emitter {
    static void Emit(const CompilationUnit&, TypeResolver&, const std::set<std::string>& globalNames, Program& into,
                     std::vector<ScriptDiagnostic>&);
};

}  // namespace game::scripting
