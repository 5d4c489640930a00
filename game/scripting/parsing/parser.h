#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

class Grammar;

// Reads one source, which must outlive it, with one call. Bad text never throws: it gives diagnostics, and a tree with
// placeholders where something was missing. The tree lives as long as the arena.
class Parser {
public:
    // How deep a script may nest; each link of a chain (a + a + a, else if) counts. The tree is then at most three times
    // as deep, so that passes may recurse over it.
    static constexpr int MaxDepth = 500;

    Parser(std::u16string_view source, std::string sourceName, SyntaxArena& arena);
    ~Parser();

    const CompilationUnit* ParseCompilationUnit();
    // These read nothing after the expression or statement. Still, the lexer has reported its errors there.
    const Expression* ParseExpression();
    const Statement* ParseStatement();

    const std::vector<ScriptDiagnostic>& Diagnostics() const;  // the lexer's, then the parser's

private:
    std::unique_ptr<Grammar> grammar_;
};

}  // namespace game::scripting
