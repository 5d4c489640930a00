#pragma once

#include "game/scripting/syntax/declarations.h"

namespace VYRGames::Scripting::Binding {

// using (r) body becomes { r; try { body } finally { if (r != null) r.Dispose(); } }.
// Left for the emitter to refuse: a using with several variables, and one in a lambda, an indexer or an interface.
struct UsingLowering {
    static const Syntax::CompilationUnit* Lower(Syntax::SyntaxArena& arena, const Syntax::CompilationUnit* unit);
    static const Syntax::Statement* Lower(Syntax::SyntaxArena& arena, const Syntax::Statement* statement);
};

}  // namespace VYRGames::Scripting::Binding
