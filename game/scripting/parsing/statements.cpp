#include "game/scripting/parsing/grammar.h"

namespace game::scripting {

const Statement* Grammar::ParseStatement() {
    const Nesting nesting(*this);
    const SourceLocation at = Here();
    const auto valueAfterKeyword = [&] {
        Advance();
        return At(Semicolon) ? nullptr : ParseBinaryExpression();
    };
    switch (Kind()) {
        case OpenBrace: return ParseBlock();
        case Semicolon: return Make<BlockStatement>(Take());
        case VarKeyword: return Terminated(ParseVarDeclaration());
        case IfKeyword: return ParseIf();
        case WhileKeyword: return ParseWhile();
        case DoKeyword: return Terminated(ParseDo());
        case ForKeyword: return ParseFor();
        case ForeachKeyword: return ParseForeach();
        case SwitchKeyword: return ParseSwitch();
        case TryKeyword: return ParseTry();
        case UsingKeyword: return ParseUsing();
        case BreakKeyword: return Terminated(Make<BreakStatement>(Take()));
        case ContinueKeyword: return Terminated(Make<ContinueStatement>(Take()));
        case ReturnKeyword: return Terminated(Make<ReturnStatement>(at, valueAfterKeyword()));
        case ThrowKeyword: return Terminated(Make<ThrowStatement>(at, valueAfterKeyword()));
        case GotoKeyword: Advance(); return Terminated(Make<GotoStatement>(at, ExpectIdentifier()));
        default: return ParseGeneralStatement();
    }
}

// Statements whose kind their first token does not decide.
const Statement* Grammar::ParseGeneralStatement() {
    const SourceLocation at = Here();
    if (At(Identifier) && Kind(1) == Colon) {
        std::string label = Name(Advance());
        Advance();
        return Make<LabeledStatement>(at, std::move(label), ParseStatement());
    }
    if (AtAny({CheckedKeyword, UncheckedKeyword}) && Kind(1) == OpenBrace) {
        const bool isChecked = Advance().kind == CheckedKeyword;
        return Make<CheckedStatement>(at, isChecked, ParseBlock());
    }
    if (At(YieldKeyword) && AtAny({ReturnKeyword, BreakKeyword}, 1)) return Terminated(ParseYield());
    if (const Statement* function = TryParseLocalFunction()) return function;
    if (const Statement* declaration = TryParseTypedLocalDeclaration()) return Terminated(declaration);
    return Terminated(ParseExpressionStatement());
}

const Statement* Grammar::Terminated(const Statement* statement) {
    Expect(Semicolon);
    return statement;
}

const Statement* Grammar::ParseExpressionStatement() {
    const Expression* expression = ParseBinaryExpression();
    return Make<ExpressionStatement>(expression->location, expression);
}

const BlockStatement* Grammar::ParseBlock() {
    auto* block = Make<BlockStatement>(Here());
    Expect(OpenBrace);
    block->statements = ParseStatementList();
    Expect(CloseBrace);
    return block;
}

Nodes<Statement> Grammar::ParseStatementList() {
    Nodes<Statement> statements;
    while (Before(CloseBrace)) {
        if (IsUsingDeclaration()) {  // the rest of the list is its body
            const Nesting nesting(*this);
            const SourceLocation at = Take();
            const Statement* resource = ParseUsingResource();
            statements.push_back(Make<UsingStatement>(at, resource, Make<BlockStatement>(at, ParseStatementList())));
        } else {
            AppendUnpacked(statements, ParseStatement());
        }
    }
    return statements;
}

const Expression* Grammar::ParseCondition(std::string_view ifNoParenthesis) {
    Expect(OpenParen, ifNoParenthesis);
    const Expression* condition = ParseBinaryExpression();
    Expect(CloseParen);
    return condition;
}

const Statement* Grammar::ParseIf() {
    auto* branch = Make<IfStatement>(Take());
    branch->condition = ParseCondition("Expected '(' after 'if'");
    branch->then = ParseStatement();
    if (Accept(ElseKeyword)) branch->otherwise = ParseStatement();
    return branch;
}

const Statement* Grammar::ParseWhile() {
    auto* loop = Make<WhileStatement>(Take());
    loop->condition = ParseCondition("Expected '(' after 'while'");
    loop->body = ParseStatement();
    return loop;
}

const Statement* Grammar::ParseDo() {
    auto* loop = Make<DoWhileStatement>(Take());
    loop->body = ParseStatement();
    Expect(WhileKeyword, "Expected 'while' after do-body");
    loop->condition = ParseCondition("Expected '('");
    return loop;
}

const Statement* Grammar::ParseFor() {
    auto* loop = Make<ForStatement>(Take());
    Expect(OpenParen, "Expected '(' after 'for'");
    if (!At(Semicolon)) loop->initializer = ParseDeclarationOrExpression();
    Expect(Semicolon, "Expected ';' after for-initializer");
    if (!At(Semicolon)) loop->condition = ParseBinaryExpression();
    Expect(Semicolon, "Expected ';' after for-condition");
    loop->updates = ParseExpressionsUntil(CloseParen);
    loop->body = ParseStatement();
    return loop;
}

const Statement* Grammar::ParseForeach() {
    auto* loop = Make<ForeachStatement>(Take());
    Expect(OpenParen, "Expected '(' after 'foreach'");
    if (!Accept(VarKeyword)) loop->elementType = ParseType();
    loop->variableName = Name(Expect(Identifier));
    Expect(InKeyword);
    loop->source = ParseBinaryExpression();
    Expect(CloseParen);
    loop->body = ParseStatement();
    return loop;
}

const Statement* Grammar::ParseSwitch() {
    auto* choice = Make<SwitchStatement>(Take());
    choice->switched = ParseCondition("Expected '(' after 'switch'");
    Expect(OpenBrace, "Expected '{' to begin switch body");
    const auto atLabel = [&] { return AtAny({CaseKeyword, DefaultKeyword}); };
    while (Before(CloseBrace)) {
        if (!atLabel()) {
            ReportError("VYR0115", "Expected 'case' or 'default' in switch body", Take());
            continue;
        }
        SwitchSection section{{}, {}, Here()};
        while (atLabel()) section.labels.push_back(ParseSwitchLabel());
        while (!atLabel() && Before(CloseBrace)) section.statements.push_back(ParseStatement());
        choice->sections.push_back(std::move(section));
    }
    Expect(CloseBrace, "Expected '}' to close switch body");
    return choice;
}

SwitchLabel Grammar::ParseSwitchLabel() {
    const SourceLocation at = Here();
    if (Advance().kind == DefaultKeyword) {
        Expect(Colon, "Expected ':' after 'default'");
        return {nullptr, nullptr, nullptr, at};
    }
    const Pattern* pattern = ParsePattern();
    const Expression* guard = AcceptWord(u"when") ? ParseBinaryExpression() : nullptr;
    Expect(Colon, "Expected ':' after case label");
    if (auto* constant = pattern->As<ConstantPattern>(); constant && !guard)
        return {constant->constant, nullptr, nullptr, at};
    return {nullptr, pattern, guard, at};
}

const Statement* Grammar::ParseTry() {
    auto* attempt = Make<TryStatement>(Take());
    attempt->body = ParseBlock();
    while (At(CatchKeyword)) {
        CatchClause clause{nullptr, std::nullopt, nullptr, Take()};
        if (Accept(OpenParen)) {
            clause.exceptionType = ParseType();
            if (At(Identifier)) clause.variableName = Name(Advance());
            Expect(CloseParen);
        }
        clause.body = ParseBlock();
        attempt->catches.push_back(std::move(clause));
    }
    if (Accept(FinallyKeyword)) attempt->finally = ParseBlock();
    else if (attempt->catches.empty()) ReportError("VYR0104", "Expected 'catch' or 'finally'", Here());
    return attempt;
}

const Statement* Grammar::ParseUsing() {
    auto* use = Make<UsingStatement>(Take());
    Expect(OpenParen, "Expected '(' after 'using'");
    use->resource = ParseDeclarationOrExpression();
    Expect(CloseParen);
    use->body = ParseStatement();
    return use;
}

const Statement* Grammar::ParseYield() {
    const SourceLocation at = Take();
    const bool isBreak = Advance().kind == BreakKeyword;
    return Make<YieldStatement>(at, isBreak, isBreak ? nullptr : ParseBinaryExpression());
}

}  // namespace game::scripting
