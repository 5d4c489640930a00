#pragma once

#include "game/scripting/binding/builder.h"

namespace game::scripting {

// State that the steps for rewriting one async method share.
struct AsyncLoweringContext {
    SyntaxArena& arena;
    std::vector<ScriptDiagnostic>& diagnostics;
    std::vector<std::string> extraFields{};  // objects that the generated class needs besides the locals
    int tempCounter = 0;
    int awaiterCounter = 0;
    int catchCounter = 0;
    int enumeratorCounter = 0;

    std::string NewTemp() { return "__t" + std::to_string(tempCounter++); }
    std::string NewAwaiter() { return "__aw" + std::to_string(awaiterCounter++); }
    std::string NewCatchVariable() { return "__catchEx" + std::to_string(catchCounter++); }
    void AddField(std::string name) { extraFields.push_back(std::move(name)); }
    void ReportError(std::string code, std::string message, const SourceLocation& location) {
        diagnostics.push_back({DiagnosticSeverity::Error, std::move(code), std::move(message), location});
    }
};

bool AwaitFinder(const SyntaxNode* node);  // whether the node awaits. Takes null; does not enter lambdas

// Afterwards the loops are whiles, each catch has a variable, and each await stands alone: await e; or var x = await e;.
// An await that cannot be moved out (of a switch, say) is reported as VYR0121.
const Statement* NormaliseAsyncBody(AsyncLoweringContext& context, const Statement* body);

}  // namespace game::scripting
