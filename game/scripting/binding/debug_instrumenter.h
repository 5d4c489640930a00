#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

// For debug builds, after all other passes: marks where methods begin and puts a step around each statement.
// Leaves alone what other passes generated, constructors, accessors, and any body with a label, a goto or a yield.
struct DebugInstrumenter {
    static const CompilationUnit* Rewrite(SyntaxArena& arena, const CompilationUnit* unit);
    static const BlockStatement* InstrumentBody(SyntaxArena& arena, const BlockStatement* body,
                                                const std::string& methodName, const std::optional<std::string>& typeName);
};

}  // namespace game::scripting
