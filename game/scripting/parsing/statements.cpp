#include "game/scripting/parsing/grammar.h"

namespace VYRGames::Scripting::Parsing {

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

// Those that their first token does not decide.
const Statement* Grammar::ParseGeneralStatement() {
    const SourceLocation at = Here();
    if (At(Identifier) && Kind(1) == Colon) {
        std::string label = Name(Advance());
        Advance();
        return Make<LabeledStatement>(at, std::move(label), ParseStatement());
    }
    if (AtAny({CheckedKeyword, UncheckedKeyword}) && Kind(1) == OpenBrace) {
        const bool isChecked = Advance().Kind == CheckedKeyword;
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
    return Make<ExpressionStatement>(expression->Location, expression);
}

const BlockStatement* Grammar::ParseBlock() {
    auto* block = Make<BlockStatement>(Here());
    Expect(OpenBrace);
    block->Statements = ParseStatementList();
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
    branch->Condition = ParseCondition("Expected '(' after 'if'");
    branch->Then = ParseStatement();
    if (Accept(ElseKeyword)) branch->Else = ParseStatement();
    return branch;
}

const Statement* Grammar::ParseWhile() {
    auto* loop = Make<WhileStatement>(Take());
    loop->Condition = ParseCondition("Expected '(' after 'while'");
    loop->Body = ParseStatement();
    return loop;
}

const Statement* Grammar::ParseDo() {
    auto* loop = Make<DoWhileStatement>(Take());
    loop->Body = ParseStatement();
    Expect(WhileKeyword, "Expected 'while' after do-body");
    loop->Condition = ParseCondition("Expected '('");
    return loop;
}

const Statement* Grammar::ParseFor() {
    auto* loop = Make<ForStatement>(Take());
    Expect(OpenParen, "Expected '(' after 'for'");
    if (!At(Semicolon)) loop->Initializer = ParseDeclarationOrExpression();
    Expect(Semicolon, "Expected ';' after for-initializer");
    if (!At(Semicolon)) loop->Condition = ParseBinaryExpression();
    Expect(Semicolon, "Expected ';' after for-condition");
    loop->Updates = ParseExpressionsUntil(CloseParen);
    loop->Body = ParseStatement();
    return loop;
}

const Statement* Grammar::ParseForeach() {
    auto* loop = Make<ForeachStatement>(Take());
    Expect(OpenParen, "Expected '(' after 'foreach'");
    if (!Accept(VarKeyword)) loop->ElementType = ParseType();
    loop->VariableName = Name(Expect(Identifier));
    Expect(InKeyword);
    loop->Source = ParseBinaryExpression();
    Expect(CloseParen);
    loop->Body = ParseStatement();
    return loop;
}

const Statement* Grammar::ParseSwitch() {
    auto* choice = Make<SwitchStatement>(Take());
    choice->Switched = ParseCondition("Expected '(' after 'switch'");
    Expect(OpenBrace, "Expected '{' to begin switch body");
    const auto atLabel = [&] { return AtAny({CaseKeyword, DefaultKeyword}); };
    while (Before(CloseBrace)) {
        if (!atLabel()) {
            ReportError("VYR0115", "Expected 'case' or 'default' in switch body", Take());
            continue;
        }
        SwitchSection section{{}, {}, Here()};
        while (atLabel()) section.Labels.push_back(ParseSwitchLabel());
        while (!atLabel() && Before(CloseBrace)) section.Statements.push_back(ParseStatement());
        choice->Sections.push_back(std::move(section));
    }
    Expect(CloseBrace, "Expected '}' to close switch body");
    return choice;
}

SwitchLabel Grammar::ParseSwitchLabel() {
    const SourceLocation at = Here();
    if (Advance().Kind == DefaultKeyword) {
        Expect(Colon, "Expected ':' after 'default'");
        return {nullptr, nullptr, nullptr, at};
    }
    const Pattern* pattern = ParsePattern();
    const Expression* guard = AcceptWord(u"when") ? ParseBinaryExpression() : nullptr;
    Expect(Colon, "Expected ':' after case label");
    if (auto* constant = pattern->As<ConstantPattern>(); constant && !guard)
        return {constant->Constant, nullptr, nullptr, at};
    return {nullptr, pattern, guard, at};
}

const Statement* Grammar::ParseTry() {
    auto* attempt = Make<TryStatement>(Take());
    attempt->Body = ParseBlock();
    while (At(CatchKeyword)) {
        CatchClause clause{nullptr, std::nullopt, nullptr, Take()};
        if (Accept(OpenParen)) {
            clause.ExceptionType = ParseType();
            if (At(Identifier)) clause.VariableName = Name(Advance());
            Expect(CloseParen);
        }
        clause.Body = ParseBlock();
        attempt->Catches.push_back(std::move(clause));
    }
    if (Accept(FinallyKeyword)) attempt->Finally = ParseBlock();
    else if (attempt->Catches.empty()) ReportError("VYR0104", "Expected 'catch' or 'finally'", Here());
    return attempt;
}

const Statement* Grammar::ParseUsing() {
    auto* use = Make<UsingStatement>(Take());
    Expect(OpenParen, "Expected '(' after 'using'");
    use->Resource = ParseDeclarationOrExpression();
    Expect(CloseParen);
    use->Body = ParseStatement();
    return use;
}

const Statement* Grammar::ParseYield() {
    const SourceLocation at = Take();
    const bool isBreak = Advance().Kind == BreakKeyword;
    return Make<YieldStatement>(at, isBreak, isBreak ? nullptr : ParseBinaryExpression());
}

}  // namespace VYRGames::Scripting::Parsing
