#include "game/scripting/parsing/grammar.h"

namespace game::scripting {
namespace {

// Precedence: the higher binds tighter. The levels of the binary operators stand in their table.
constexpr int assignmentLevel = 10, conditionalLevel = 20, coalescingLevel = 30, relationLevel = 100, prefixLevel = 140,
              postfixLevel = 150;

struct BinaryRow {
    TokenKind token;
    int level;
    BinaryOperator meaning;
};
constexpr BinaryRow binaryOperators[] = {
    {Star, 130, BinaryOperator::Multiply},
    {Slash, 130, BinaryOperator::Divide},
    {Percent, 130, BinaryOperator::Modulo},
    {Plus, 120, BinaryOperator::Add},
    {Minus, 120, BinaryOperator::Subtract},
    {LessThanLessThan, 110, BinaryOperator::LeftShift},
    {GreaterThanGreaterThan, 110, BinaryOperator::RightShift},
    {LessThan, relationLevel, BinaryOperator::LessThan},
    {LessThanEquals, relationLevel, BinaryOperator::LessEqual},
    {GreaterThan, relationLevel, BinaryOperator::GreaterThan},
    {GreaterThanEquals, relationLevel, BinaryOperator::GreaterEqual},
    {EqualsEquals, 90, BinaryOperator::Equal},
    {NotEquals, 90, BinaryOperator::NotEqual},
    {Ampersand, 80, BinaryOperator::BitwiseAnd},
    {Caret, 70, BinaryOperator::BitwiseXor},
    {Pipe, 60, BinaryOperator::BitwiseOr},
    {AmpersandAmpersand, 50, BinaryOperator::LogicalAnd},
    {PipePipe, 40, BinaryOperator::LogicalOr},
    {QuestionQuestion, coalescingLevel, BinaryOperator::NullCoalescing},
};

template <class Operator> struct Row {
    TokenKind token;
    Operator meaning;
};
constexpr Row<AssignmentOperator> assignmentOperators[] = {
    {Equals, AssignmentOperator::Assign},
    {PlusEquals, AssignmentOperator::AddAssign},
    {MinusEquals, AssignmentOperator::SubtractAssign},
    {StarEquals, AssignmentOperator::MultiplyAssign},
    {SlashEquals, AssignmentOperator::DivideAssign},
    {PercentEquals, AssignmentOperator::ModuloAssign},
    {AmpersandEquals, AssignmentOperator::AndAssign},
    {PipeEquals, AssignmentOperator::OrAssign},
    {CaretEquals, AssignmentOperator::XorAssign},
    {LessThanLessThanEquals, AssignmentOperator::LeftShiftAssign},
    {GreaterThanGreaterThanEquals, AssignmentOperator::RightShiftAssign},
    {QuestionQuestionEquals, AssignmentOperator::NullCoalescingAssign},
};
constexpr Row<UnaryOperator> prefixOperators[] = {
    {Plus, UnaryOperator::Plus},        {Minus, UnaryOperator::Negate},          {Bang, UnaryOperator::LogicalNot},
    {Tilde, UnaryOperator::BitwiseNot}, {PlusPlus, UnaryOperator::PreIncrement}, {MinusMinus, UnaryOperator::PreDecrement},
};

template <class R, size_t count> const R* Find(const R (&table)[count], TokenKind token) {
    const R* row = std::ranges::find(table, token, &R::token);
    return row == std::end(table) ? nullptr : row;
}

bool IsAmong(TokenKind kind, std::initializer_list<TokenKind> kinds) { return std::ranges::count(kinds, kind) > 0; }

// 0 for a token that ends an expression.
int InfixPrecedence(TokenKind kind) {
    if (IsAmong(kind, {OpenParen, OpenBracket, Dot, QuestionDot, PlusPlus, MinusMinus})) return postfixLevel;
    if (IsAmong(kind, {IsKeyword, AsKeyword, SwitchKeyword})) return relationLevel;
    if (kind == QuestionMark) return conditionalLevel;
    if (auto* binary = Find(binaryOperators, kind)) return binary->level;
    return Find(assignmentOperators, kind) ? assignmentLevel : 0;
}

// No sign is among them: (a) - b is a subtraction. (int)-b isn't, see ParseParenthesized.
bool CanStartCastOperand(TokenKind kind) {
    return IsAmong(
        kind, {Identifier,       IntegerLiteral, FloatLiteral, StringLiteral, CharLiteral,   TrueKeyword,   FalseKeyword,
               NullKeyword,      NewKeyword,     ThisKeyword,  BaseKeyword,   TypeofKeyword, NameofKeyword, CheckedKeyword,
               UncheckedKeyword, OpenParen,      Tilde,        Bang,          PlusPlus,      MinusMinus});
}

}  // namespace

const Expression* Grammar::ParseBinaryExpression(int minimum) {
    Nesting nesting(*this);
    const Expression* left = ParseUnaryExpression();
    for (;;) {
        const SourceLocation at = Here();
        if (auto typeArguments = TryParseTypeArgumentList()) {
            nesting.Wrap();
            left = ParseInvocation(at, left, std::move(*typeArguments));
            continue;
        }
        const int precedence = InfixPrecedence(InfixKind());
        if (precedence == 0 || precedence < minimum) return left;
        nesting.Wrap();
        left = ParseInfixOperator(left, precedence);
    }
}

// The operator that begins here: two tokens that touch may be one shift.
TokenKind Grammar::InfixKind() const {
    if (IsAdjacentShiftRight()) return GreaterThanGreaterThan;
    return IsAdjacentShiftRightAssign() ? GreaterThanGreaterThanEquals : Kind();
}

const Expression* Grammar::ParseInfixOperator(const Expression* left, int precedence) {
    const SourceLocation at = Here();
    const TokenKind kind = InfixKind();
    if (kind == OpenParen) return ParseInvocation(at, left, {});
    if (kind == SwitchKeyword) return ParseSwitchExpression(left);
    if (Advance().kind != kind) Advance();

    const int rightLevel =
        precedence <= coalescingLevel ? precedence : precedence + 1;  // the lowest three group to the right
    switch (kind) {
        case OpenBracket: return Make<IndexExpression>(at, left, ParseExpressionsUntil(CloseBracket));
        case Dot:
            return Make<MemberAccessExpression>(at, left, Name(Expect(Identifier, "Expected identifier after '.'")), false);
        case QuestionDot:
            return Make<MemberAccessExpression>(at, left, Name(Expect(Identifier, "Expected identifier after '?.'")), true);
        case PlusPlus: return Make<UnaryExpression>(at, UnaryOperator::PostIncrement, left);
        case MinusMinus: return Make<UnaryExpression>(at, UnaryOperator::PostDecrement, left);
        case AsKeyword: return Make<AsExpression>(at, left, ParseType());
        case IsKeyword: {
            const Pattern* pattern = ParsePattern();
            if (auto* test = pattern->As<TypePattern>())
                return Make<IsExpression>(at, left, test->targetType, test->name, nullptr);
            return Make<IsExpression>(at, left, nullptr, std::nullopt, pattern);
        }
        case QuestionMark: {
            const Expression* whenTrue = ParseBinaryExpression();
            Expect(Colon, "Expected ':' in conditional expression");
            return Make<ConditionalExpression>(at, left, whenTrue, ParseBinaryExpression(rightLevel));
        }
        default: {
            const Expression* right = ParseBinaryExpression(rightLevel);
            if (auto* binary = Find(binaryOperators, kind)) return Make<BinaryExpression>(at, binary->meaning, left, right);
            return Make<AssignmentExpression>(at, Find(assignmentOperators, kind)->meaning, left, right);
        }
    }
}

const Expression* Grammar::ParseInvocation(const SourceLocation& at, const Expression* target,
                                           Nodes<TypeRef> typeArguments) {
    Expect(OpenParen);
    return Make<InvocationExpression>(at, target, std::move(typeArguments),
                                      SeparatedUntil(CloseParen, [&] { return ParseArgument(); }));
}

const Expression* Grammar::ParseArgument() {
    if (!AtAny({OutKeyword, RefKeyword})) return ParseBinaryExpression();
    const bool isOut = At(OutKeyword);
    const SourceLocation at = Take();
    if ((At(Identifier) || AtPredefinedType()) && Kind(1) == Identifier) {
        ReportError("VYR0103", "Declare the variable before the call: 'out' takes one that is there", Here());
        Take();
    }
    return Make<RefArgumentExpression>(at, isOut, ParseBinaryExpression());
}

const Expression* Grammar::ParseSwitchExpression(const Expression* operand) {
    auto* choice = Make<SwitchExpression>(Take(), operand);
    Expect(OpenBrace, "Expected '{' after 'switch'");
    while (Before(CloseBrace)) {
        const SourceLocation at = Here();
        const Pattern* pattern = ParsePattern();
        const Expression* guard = AcceptWord(u"when") ? ParseBinaryExpression() : nullptr;
        Expect(Arrow, "Expected '=>' in switch arm");
        choice->arms.push_back({pattern, guard, ParseBinaryExpression(), at});
        if (!Accept(Comma)) break;
    }
    Expect(CloseBrace);
    return choice;
}

// Consumes at least one token: the loops over statements rely on it.
const Expression* Grammar::ParseUnaryExpression() {
    while (At(AsyncKeyword)) Advance();  // skipped, since a lambda is async if it awaits
    const SourceLocation at = Here();
    if (IsParenthesizedLambdaAhead() || (At(Identifier) && Kind(1) == Arrow)) return ParseLambda();
    if (At(Identifier) || (AtPredefinedType() && !At(VoidKeyword))) return Make<IdentifierExpression>(at, Name(Advance()));
    if (At(OpenParen)) return ParseParenthesized();
    if (At(NewKeyword)) return ParseNew();
    if (const Expression* literal = TryParseLiteral()) return literal;
    if (auto* prefix = Find(prefixOperators, Kind())) {
        Advance();
        return Make<UnaryExpression>(at, prefix->meaning, ParseBinaryExpression(prefixLevel));
    }
    return ParseKeywordExpression();
}

const Expression* Grammar::ParseKeywordExpression() {
    const TokenKind kind = Kind();
    const SourceLocation at = Take();
    const auto closed = [&](auto* inner) {
        Expect(CloseParen);
        return inner;
    };
    switch (kind) {
        case ThisKeyword: return Make<ThisExpression>(at);
        case BaseKeyword: return Make<BaseExpression>(at);
        case AwaitKeyword: return Make<AwaitExpression>(at, ParseBinaryExpression(prefixLevel));
        case DefaultKeyword: return Make<DefaultExpression>(at, Accept(OpenParen) ? closed(ParseType()) : nullptr);
        case TypeofKeyword:
            Expect(OpenParen, "Expected '(' after typeof");
            return Make<TypeofExpression>(at, closed(ParseType()));
        case NameofKeyword: return Make<NameofExpression>(at, ParseCondition("Expected '(' after nameof"));
        case CheckedKeyword:
        case UncheckedKeyword: return Make<CheckedExpression>(at, kind == CheckedKeyword, ParseCondition("Expected '('"));
        default:
            ReportError("VYR0100", "Unexpected " + TokenKindFormat::Describe(kind) + " in expression", at);
            return ErrorLiteral(at);
    }
}

// A cast, a tuple, or just parentheses.
const Expression* Grammar::ParseParenthesized() {
    const SourceLocation at = Take();
    const Mark inside = Save();
    if (const TypeRef* type = TryParseType();
        type && Accept(CloseParen) &&
        (CanStartCastOperand(Kind()) || (type->As<PredefinedTypeRef>() && AtAny({Plus, Minus}))))
        return Make<CastExpression>(at, type, ParseBinaryExpression(prefixLevel));
    Restore(inside);

    Nodes<Expression> elements = Separated([&] { return ParseBinaryExpression(); });
    Expect(CloseParen);
    if (elements.size() == 1) return Make<ParenthesizedExpression>(at, elements.front());
    return Make<TupleExpression>(at, std::move(elements));
}

const Expression* Grammar::ParseLambda() {
    auto* lambda = Make<LambdaExpression>(Here());
    if (Accept(OpenParen)) lambda->parameters = SeparatedUntil(CloseParen, [&] { return ParseLambdaParameter(); });
    else lambda->parameters = {{Name(Advance()), nullptr, lambda->location}};
    Expect(Arrow);
    if (At(OpenBrace)) lambda->blockBody = ParseBlock();
    else lambda->expressionBody = ParseBinaryExpression();
    return lambda;
}

LambdaParameter Grammar::ParseLambdaParameter() {
    const SourceLocation at = Here();
    const Mark start = Save();
    const TypeRef* type = TryParseType();
    if (!At(Identifier)) type = Restore(start);
    return {Name(Expect(Identifier, "Expected lambda parameter name")), type, at};
}

const Expression* Grammar::ParseNew() {
    const SourceLocation at = Take();
    if (Accept(OpenBrace))
        return Make<AnonymousObjectCreationExpression>(at,
                                                       SeparatedUntil(CloseBrace, [&] { return ParseAnonymousMember(); }));

    const TypeRef* type = ParseType();
    if (const Expression* size = ParseExpressionAfter(OpenBracket)) {
        Expect(CloseBracket);
        for (Nesting nesting(*this);
             At(OpenBracket) && Kind(1) == CloseBracket;) {  // "new int[2][]" has room for two arrays
            Advance(), Advance();
            nesting.Wrap();
            type = Make<ArrayTypeRef>(at, type, 1);
        }
        auto* array = Make<ArrayCreationExpression>(at, type, size);
        if (Accept(OpenBrace)) array->initializer = ParseExpressionsUntil(CloseBrace);
        return array;
    }
    if (auto* array = type->As<ArrayTypeRef>(); array && Accept(OpenBrace))
        return Make<ArrayCreationExpression>(at, array->elementType, nullptr, ParseExpressionsUntil(CloseBrace));

    auto* creation = Make<NewExpression>(at, type);
    if (Accept(OpenParen)) creation->arguments = ParseExpressionsUntil(CloseParen);
    if (Accept(OpenBrace)) ParseInitializer(*creation);
    return creation;
}

void Grammar::ParseInitializer(NewExpression& creation) {
    if (At(CloseBrace) || (At(Identifier) && Kind(1) == Equals)) {
        creation.objectInitializers = SeparatedUntil(CloseBrace, [&] {
            const SourceLocation at = Here();
            std::string name = ExpectIdentifier();
            Expect(Equals, "Expected '=' in object initializer");
            return ObjectInitializerMember{std::move(name), ParseBinaryExpression(), at};
        });
    } else {
        creation.collectionInitializers = SeparatedUntil(CloseBrace, [&] {
            const SourceLocation at = Here();
            return CollectionInitializerElement{
                Accept(OpenBrace) ? ParseExpressionsUntil(CloseBrace) : Nodes<Expression>{ParseBinaryExpression()}, at};
        });
    }
}

ObjectInitializerMember Grammar::ParseAnonymousMember() {
    const SourceLocation at = Here();
    if (At(Identifier) && Kind(1) == Equals) return {Name(Advance()), ParseExpressionAfter(Equals), at};
    const Expression* value = ParseBinaryExpression();
    if (auto* identifier = value->As<IdentifierExpression>()) return {identifier->name, value, at};
    if (auto* access = value->As<MemberAccessExpression>()) return {access->memberName, value, at};
    ReportError("VYR0205", "Anonymous-object member needs an explicit name", at);
    return {"_", value, at};
}

Nodes<Expression> Grammar::ParseExpressionsUntil(TokenKind closer) {
    return SeparatedUntil(closer, [&] { return ParseBinaryExpression(); });
}

const Expression* Grammar::ParseExpressionAfter(TokenKind lead) {
    if (!Accept(lead)) return nullptr;
    if (lead != Equals || !At(OpenBrace)) return ParseBinaryExpression();
    const SourceLocation at = Here();
    ReportError("VYR0103", "Name the type of the array: new string[] { ... }", at);
    Take();
    return Make<ArrayCreationExpression>(at, Make<PredefinedTypeRef>(at, "object"), nullptr,
                                         ParseExpressionsUntil(CloseBrace));
}

}  // namespace game::scripting
