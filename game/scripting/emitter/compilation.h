#pragma once

#include <fmt/format.h>

#include "game/scripting/binding/builder.h"
#include "game/scripting/emitter/emitter.h"

namespace VYRGames::Scripting::Emit {

using namespace Binding;

// What all bodies of one unit share.
struct Compilation {
    struct GiveUp {};  // thrown after the last diagnostic

    TypeResolver& Resolver;
    const std::set<std::string>& GlobalNames;
    Program& Output;
    std::vector<ScriptDiagnostic>& Diagnostics;
    SyntaxArena Arena{};                                         // for code that is easier to emit as a tree
    std::map<const ScriptType*, const ScriptType*> MovedFrom{};  // of each state machine: its method's class, or null
    std::map<std::string, const ScriptType*> AnonymousTypes{};   // by their members' names
    SourceLocation Place{};                                      // of what is being emitted
    std::size_t Spent = 0;

    void Report(const char* code, const SourceLocation&, std::string message);
    // Finally blocks are emitted once for each way out, so a short script can ask for any amount of code.
    void Spend(std::size_t nodes);
    ScriptType& AddType(const std::string& name) { return Output.Types.emplace_back(name, Output); }
};

// A literal, perhaps with a sign or in parentheses.
std::optional<StackSlot> TryEvaluateConstant(const Expression&);

}  // namespace VYRGames::Scripting::Emit
