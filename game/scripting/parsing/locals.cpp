#include "game/scripting/parsing/grammar.h"

namespace game::scripting {

bool Grammar::IsUsingDeclaration() {
    if (!At(UsingKeyword) || Kind(1) == OpenParen) return false;
    const Mark start = Save();
    Advance();
    const bool declares = At(VarKeyword) || (TryParseType() && At(Identifier) && Kind(1) == Equals);
    Restore(start);
    return declares;
}

const Statement* Grammar::ParseUsingResource() {
    return Terminated(At(VarKeyword) ? ParseVarDeclaration() : ParseTypedLocalDeclaration());
}

// What stands first in the parentheses of a for or a using.
const Statement* Grammar::ParseDeclarationOrExpression() {
    if (At(VarKeyword)) return ParseVarDeclaration();
    if (AtPredefinedType()) return ParseTypedLocalDeclaration();
    if (const Statement* declaration = TryParseTypedLocalDeclaration()) return declaration;
    return ParseExpressionStatement();
}

// A local function becomes a variable that holds a lambda.
const Statement* Grammar::TryParseLocalFunction() {
    const Mark start = Save();
    if (!TryParseType() || !At(Identifier) || Kind(1) != OpenParen) return Restore(start);
    auto* lambda = Make<LambdaExpression>(Here());
    std::string name = Name(Advance());
    for (const Parameter& parameter : ParseParameterList())
        lambda->parameters.push_back({parameter.name, parameter.type, parameter.location});

    if ((lambda->expressionBody = ParseExpressionAfter(Arrow)))
        Expect(Semicolon, "Expected ';' after local function expression body");
    else if (At(OpenBrace)) lambda->blockBody = ParseBlock();
    else return Restore(start);
    return Declare(lambda->location, std::move(name), lambda);
}

const Statement* Grammar::TryParseTypedLocalDeclaration() {
    const Mark start = Save();
    const TypeRef* type = TryParseType();
    if (!type || !At(Identifier) || !AtAny({CloseParen, Semicolon, Comma, Equals}, 1)) return Restore(start);
    return Make<LocalVariableDeclaration>(type->location, type, ParseDeclarators());
}

const Statement* Grammar::ParseTypedLocalDeclaration() {
    const TypeRef* type = ParseType();
    return Make<LocalVariableDeclaration>(type->location, type, ParseDeclarators());
}

const Statement* Grammar::ParseVarDeclaration() {
    const SourceLocation at = Take();
    if (!At(OpenParen)) return Make<LocalVariableDeclaration>(at, nullptr, ParseDeclarators());

    const DeconstructionTarget targets = ParseDeconstructionTarget();
    Expect(Equals, "Expected '=' in deconstruction");
    auto* group = Make<StatementGroup>(at);
    Deconstruct(targets, ParseBinaryExpression(), *group);
    return group;
}

std::vector<VariableDeclarator> Grammar::ParseDeclarators() {
    return Separated([&] {
        const SourceLocation at = Here();
        return VariableDeclarator{Name(Expect(Identifier)), ParseExpressionAfter(Equals), at};
    });
}

Grammar::DeconstructionTarget Grammar::ParseDeconstructionTarget() {
    const Nesting nesting(*this);
    DeconstructionTarget target;
    if (Accept(OpenParen)) {
        target.elements = Separated([&] { return ParseDeconstructionTarget(); });
        Expect(CloseParen);
    } else if (!At(Identifier)) {
        ReportError("VYR0206", "Expected identifier or '(' in deconstruction", Take());
    } else if (!AcceptWord(u"_")) {
        target.name = Name(Advance());
    }
    return target;
}

// var (a, _) = t; becomes var __decon_0 = t; var a = __decon_0.Item1;
void Grammar::Deconstruct(const DeconstructionTarget& target, const Expression* value, StatementGroup& into) {
    const SourceLocation& at = into.location;
    const std::string name = target.elements.empty() ? target.name : "__decon_" + std::to_string(tempCounter_++);
    if (name.empty()) return;
    into.statements.push_back(Declare(at, name, value));
    int item = 0;
    for (const DeconstructionTarget& element : target.elements)
        Deconstruct(
            element,
            Make<MemberAccessExpression>(at, Make<IdentifierExpression>(at, name), "Item" + std::to_string(++item), false),
            into);
}

const Statement* Grammar::Declare(const SourceLocation& at, std::string name, const Expression* value) {
    return Make<LocalVariableDeclaration>(at, nullptr, std::vector<VariableDeclarator>{{std::move(name), value, at}});
}

}  // namespace game::scripting
