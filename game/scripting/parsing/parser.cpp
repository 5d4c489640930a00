#include "game/scripting/parsing/parser.h"

#include "game/scripting/parsing/grammar.h"

namespace VYRGames::Scripting::Parsing {

Parser::Parser(std::u16string_view source, std::string sourceName, SyntaxArena& arena)
    : grammar(std::make_unique<Grammar>(source, std::move(sourceName), arena)) {}

Parser::~Parser() = default;

const CompilationUnit* Parser::ParseCompilationUnit() {
    CompilationUnit* unit = grammar->Make<CompilationUnit>(grammar->Here());
    try {
        grammar->ParseCompilationUnit(*unit);
    } catch (const LimitReached&) {  // the unit keeps the members that were complete
    }
    return unit;
}

const Expression* Parser::ParseExpression() {
    try {
        return grammar->ParseBinaryExpression();
    } catch (const LimitReached&) {
        return grammar->ErrorLiteral(grammar->Here());
    }
}

const Statement* Parser::ParseStatement() {
    try {
        return grammar->ParseStatement();
    } catch (const LimitReached&) {
        return grammar->Make<BlockStatement>(grammar->Here());
    }
}

const std::vector<ScriptDiagnostic>& Parser::Diagnostics() const { return grammar->Diagnostics(); }

}  // namespace VYRGames::Scripting::Parsing
