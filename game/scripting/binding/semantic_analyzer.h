#pragma once

#include "game/scripting/binding/type_resolver.h"
#include "game/scripting/syntax/expressions.h"

namespace game::scripting {

// Writes the resolvedType of those expressions in the top-level statements whose type it can tell. It refuses nothing, and
// enters neither classes nor lambdas.
struct SemanticAnalyzer {
    static void Analyze(const CompilationUnit&, TypeResolver&);
};

const HostType* TypeOfLiteral(const LiteralExpression&);  // an integer counts as an int; null has none

}  // namespace game::scripting
