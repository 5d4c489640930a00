#pragma once

#include <fmt/format.h>

#include "game/scripting/binding/builder.h"
#include "game/scripting/emitter/emitter.h"

namespace game::scripting {

// State that all method bodies of one compilation unit share.
struct Compilation {
    struct GiveUp {};  // thrown after the last diagnostic

    TypeResolver& resolver;
    const std::set<std::string>& globalNames;
    Program& output;
    std::vector<ScriptDiagnostic>& diagnostics;
    SyntaxArena arena{};  // for code that is easier to emit as a tree
    // for each state machine: the class of the method that it was made from, or null
    std::map<const ScriptType*, const ScriptType*> movedFrom{};
    std::map<std::string, const ScriptType*> anonymousTypes{};  // anonymous types, by the names of their members
    SourceLocation place{};                                     // place in the source of what is being emitted
    std::size_t spent = 0;

    void Report(const char* code, const SourceLocation&, std::string message);
    // Finally blocks are emitted once for each way out, so a short script can ask for any amount of code.
    void Spend(std::size_t nodes);
    ScriptType& AddType(const std::string& name) { return output.types.emplace_back(name, output); }
};

// A literal, perhaps with a sign or in parentheses.
std::optional<StackSlot> TryEvaluateConstant(const Expression&);

}  // namespace game::scripting
