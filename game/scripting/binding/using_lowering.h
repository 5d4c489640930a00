#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

// using (r) body becomes { r; try { body } finally { if (r != null) r.Dispose(); } }.
// Left for the emitter to refuse: a using with several variables, and one in a lambda, an indexer or an interface.
struct UsingLowering {
    static const CompilationUnit* Lower(SyntaxArena& arena, const CompilationUnit* unit);
    static const Statement* Lower(SyntaxArena& arena, const Statement* statement);
};

}  // namespace game::scripting
