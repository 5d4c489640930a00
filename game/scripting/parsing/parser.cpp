#include "game/scripting/parsing/parser.h"

#include "game/scripting/parsing/grammar.h"

namespace game::scripting {

Parser::Parser(std::u16string_view source, std::string sourceName, SyntaxArena& arena)
    : grammar_(std::make_unique<Grammar>(source, std::move(sourceName), arena)) {}

Parser::~Parser() = default;

const CompilationUnit* Parser::ParseCompilationUnit() {
    CompilationUnit* unit = grammar_->Make<CompilationUnit>(grammar_->Here());
    try {
        grammar_->ParseCompilationUnit(*unit);
    } catch (const LimitReached&) {  // the unit keeps the members that were complete
    }
    return unit;
}

const Expression* Parser::ParseExpression() {
    try {
        return grammar_->ParseBinaryExpression();
    } catch (const LimitReached&) {
        return grammar_->ErrorLiteral(grammar_->Here());
    }
}

const Statement* Parser::ParseStatement() {
    try {
        return grammar_->ParseStatement();
    } catch (const LimitReached&) {
        return grammar_->Make<BlockStatement>(grammar_->Here());
    }
}

const std::vector<ScriptDiagnostic>& Parser::Diagnostics() const { return grammar_->Diagnostics(); }

}  // namespace game::scripting
