#include "game/scripting/parsing/grammar.h"

namespace game::scripting {
namespace {

std::optional<BinaryOperator> Relation(TokenKind kind) {
    switch (kind) {
        case EqualsEquals: return BinaryOperator::Equal;
        case NotEquals: return BinaryOperator::NotEqual;
        case LessThan: return BinaryOperator::LessThan;
        case LessThanEquals: return BinaryOperator::LessEqual;
        case GreaterThan: return BinaryOperator::GreaterThan;
        case GreaterThanEquals: return BinaryOperator::GreaterEqual;
        default: return std::nullopt;
    }
}

}  // namespace

const TypeRef* Grammar::TryParseType() {
    Nesting nesting(*this);
    const Mark start = Save();
    const TypeRef* type = TryParseUnsuffixedType();
    if (!type) return Restore(start);

    while (Accept(QuestionMark)) {
        nesting.Wrap();
        type = Make<NullableTypeRef>(type->location, type);
    }
    for (Mark bracket = Save(); Accept(OpenBracket); bracket = Save()) {
        int rank = 1;
        while (Accept(Comma)) ++rank;
        if (!Accept(CloseBracket)) {  // the brackets hold a size or an index
            Restore(bracket);
            break;
        }
        nesting.Wrap();
        type = Make<ArrayTypeRef>(type->location, type, rank);
    }
    return type;
}

const TypeRef* Grammar::TryParseUnsuffixedType() {
    const SourceLocation at = Here();
    if (AtPredefinedType()) return Make<PredefinedTypeRef>(at, Name(Advance()));
    if (Accept(OpenParen)) {
        auto elements = TryParseTypesUntil(CloseParen);
        return elements && elements->size() > 1 ? Make<TupleTypeRef>(at, std::move(*elements)) : nullptr;
    }
    if (!At(Identifier)) return nullptr;

    std::vector<std::string> parts;
    do parts.push_back(Name(Advance()));
    while (Kind(1) == Identifier && Accept(Dot));
    auto arguments = Accept(LessThan) ? TryParseTypesUntil(GreaterThan) : Nodes<TypeRef>{};
    return arguments ? Make<NamedTypeRef>(at, std::move(parts), std::move(*arguments)) : nullptr;
}

// If this fails, the caller must go back to where the list began.
std::optional<Nodes<TypeRef>> Grammar::TryParseTypesUntil(TokenKind closer) {
    Nodes<TypeRef> types;
    do types.push_back(TryParseType());
    while (types.back() && Accept(Comma));
    if (!types.back() || !Accept(closer)) return std::nullopt;
    return types;
}

// What follows the '>' tells F<int>(x) from a < b > c.
std::optional<Nodes<TypeRef>> Grammar::TryParseTypeArgumentList() {
    const Mark start = Save();
    if (!Accept(LessThan)) return std::nullopt;
    auto types = TryParseTypesUntil(GreaterThan);
    if (types && AtAny({OpenParen, CloseParen, CloseBracket, Semicolon, Comma, Dot})) return types;
    Restore(start);
    return std::nullopt;
}

const TypeRef* Grammar::ParseType() {
    if (const TypeRef* type = TryParseType()) return type;
    ReportError("VYR0102", "Expected type, got " + TokenKindFormat::Describe(Kind()), Here());
    return Make<NamedTypeRef>(Here(), std::vector<std::string>{"?"});
}

const Pattern* Grammar::ParsePatternChain(bool isAnd) {
    Nesting nesting(*this);
    const auto operand = [&] { return isAnd ? ParsePrimaryPattern() : ParsePatternChain(true); };
    const Pattern* left = operand();
    while (IsContextualKeyword(isAnd ? u"and" : u"or")) {
        nesting.Wrap();
        const SourceLocation at = Take();
        left = Make<BinaryPattern>(at, isAnd, left, operand());
    }
    return left;
}

const Pattern* Grammar::ParsePrimaryPattern() {
    const Nesting nesting(*this);
    const SourceLocation at = Here();
    if (Accept(NotKeyword)) return Make<NotPattern>(at, ParsePrimaryPattern());
    if (Accept(OpenParen)) {
        const Pattern* inner = ParsePattern();
        Expect(CloseParen);
        return inner;
    }
    if (const auto relation = Relation(Kind())) {
        Advance();
        return Make<RelationalPattern>(at, *relation, ParseUnaryExpression());
    }
    if (AtAny(
            {IntegerLiteral, FloatLiteral, StringLiteral, CharLiteral, TrueKeyword, FalseKeyword, NullKeyword, Plus, Minus}))
        return Make<ConstantPattern>(at, ParseUnaryExpression());
    if (AcceptWord(u"_")) return Make<DiscardPattern>(at);
    if (Accept(VarKeyword)) return Make<VarPattern>(at, ExpectIdentifier());

    auto* pattern = Make<TypePattern>(at, ParseType());
    if (At(Identifier) && !IsContextualKeyword(u"and") && !IsContextualKeyword(u"or") && !IsContextualKeyword(u"when"))
        pattern->name = Name(Advance());
    return pattern;
}

}  // namespace game::scripting
