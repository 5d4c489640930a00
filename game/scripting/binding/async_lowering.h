#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

// Each method of a top-level class that is async or awaits, and each lambda in such a class's methods that awaits, becomes a
// stub that starts a generated class (__SM_...) through ScriptAsyncBuilder. Lambdas within lambdas stay as they are.
struct AsyncLowering {
    static const CompilationUnit* Lower(SyntaxArena& arena, const CompilationUnit* unit,
                                        std::vector<ScriptDiagnostic>& diagnostics, bool debug);
};

}  // namespace game::scripting
