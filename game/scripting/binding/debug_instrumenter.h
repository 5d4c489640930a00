#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

// For debug builds, after all other passes: marks the beginning of each method, and puts a debugger step around each
// statement. It leaves alone everything that other passes have generated, constructors, accessors, and bodies with a label,
// a goto or a yield.
struct DebugInstrumenter {
    static const CompilationUnit* Rewrite(SyntaxArena& arena, const CompilationUnit* unit);
    static const BlockStatement* InstrumentBody(SyntaxArena& arena, const BlockStatement* body,
                                                const std::string& methodName, const std::optional<std::string>& typeName);
};

}  // namespace game::scripting
