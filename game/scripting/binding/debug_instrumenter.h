#pragma once

#include "game/scripting/syntax/declarations.h"

namespace VYRGames::Scripting::Binding {

// For debug builds, after all other passes: marks where methods begin and puts a step around each statement.
// Leaves alone what other passes generated, constructors, accessors, and any body with a label, a goto or a yield.
struct DebugInstrumenter {
    static const Syntax::CompilationUnit* Rewrite(Syntax::SyntaxArena& arena, const Syntax::CompilationUnit* unit);
    static const Syntax::BlockStatement* InstrumentBody(Syntax::SyntaxArena& arena, const Syntax::BlockStatement* body,
                                                        const std::string& methodName,
                                                        const std::optional<std::string>& typeName);
};

}  // namespace VYRGames::Scripting::Binding
