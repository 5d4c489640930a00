#include "game/scripting/parsing/grammar.h"

namespace game::scripting {
namespace {

Modifiers ModifierFlag(TokenKind kind) {
    switch (kind) {
        case PublicKeyword: return Modifiers::Public;
        case PrivateKeyword: return Modifiers::Private;
        case ProtectedKeyword: return Modifiers::Protected;
        case InternalKeyword: return Modifiers::Internal;
        case StaticKeyword: return Modifiers::Static;
        case ReadonlyKeyword: return Modifiers::Readonly;
        case ConstKeyword: return Modifiers::Const;
        case SealedKeyword: return Modifiers::Sealed;
        case AbstractKeyword: return Modifiers::Abstract;
        case VirtualKeyword: return Modifiers::Virtual;
        case OverrideKeyword: return Modifiers::Override;
        case AsyncKeyword: return Modifiers::Async;
        default: return Modifiers::None;
    }
}

std::string OperatorMethodName(TokenKind kind, size_t parameters) {
    switch (kind) {
        case EqualsEquals: return "op_Equality";
        case NotEquals: return "op_Inequality";
        case LessThan: return "op_LessThan";
        case LessThanEquals: return "op_LessThanOrEqual";
        case GreaterThan: return "op_GreaterThan";
        case GreaterThanEquals: return "op_GreaterThanOrEqual";
        case Plus: return parameters == 1 ? "op_UnaryPlus" : "op_Addition";
        case Minus: return parameters == 1 ? "op_UnaryNegation" : "op_Subtraction";
        case Star: return "op_Multiply";
        case Slash: return "op_Division";
        case Percent: return "op_Modulus";
        case Ampersand: return "op_BitwiseAnd";
        case Pipe: return "op_BitwiseOr";
        case Caret: return "op_ExclusiveOr";
        case Tilde: return "op_OnesComplement";
        case Bang: return "op_LogicalNot";
        case LessThanLessThan: return "op_LeftShift";
        case GreaterThanGreaterThan: return "op_RightShift";
        case PlusPlus: return "op_Increment";
        case MinusMinus: return "op_Decrement";
        default: return {};
    }
}

bool IsOverloadableOperator(TokenKind kind) { return !OperatorMethodName(kind, 2).empty(); }

}  // namespace

void Grammar::ParseCompilationUnit(CompilationUnit& unit) {
    while (At(UsingKeyword) && !AtAny({OpenParen, VarKeyword}, 1)) unit.usings.push_back(ParseUsingDirective());
    while (!At(EndOfFile))
        AppendUnpacked(unit.members, IsUsingDeclaration() ? ParseTopLevelUsing(unit) : ParseTopLevelItem());
}

const UsingDirective* Grammar::ParseUsingDirective() {
    auto* directive = Make<UsingDirective>(Take());
    directive->isStatic = Accept(StaticKeyword);
    if (!directive->isStatic && At(Identifier) && Kind(1) == Equals) {
        directive->alias = Name(Advance());
        Advance();
    }
    do directive->name.push_back(ExpectIdentifier());
    while (Accept(Dot));
    Expect(Semicolon);
    return directive;
}

// The remaining statements of the file are the body of this `using`; types and methods among them still go to the unit.
const Statement* Grammar::ParseTopLevelUsing(CompilationUnit& unit) {
    const Nesting nesting(*this);
    auto* body = Make<BlockStatement>(Take());
    const Statement* resource = ParseUsingResource();
    while (!At(EndOfFile)) {
        const SyntaxNode* item = IsUsingDeclaration() ? ParseTopLevelUsing(unit) : ParseTopLevelItem();
        if (item->IsStatement()) AppendUnpacked(body->statements, static_cast<const Statement*>(item));
        else unit.members.push_back(item);
    }
    return Make<UsingStatement>(body->location, resource, body);
}

const SyntaxNode* Grammar::ParseTopLevelItem() {
    // After these checks, the member can be parsed without fail
    if (IsTypeDeclarationAhead() || LooksLikeMethodDeclaration()) return TryParseMember();
    return ParseStatement();
}

bool Grammar::IsTypeDeclarationAhead() {
    const Mark start = Save();
    ParseModifiers();
    const bool found = AtAny({ClassKeyword, StructKeyword, InterfaceKeyword, EnumKeyword});
    Restore(start);
    return found;
}

bool Grammar::LooksLikeMethodDeclaration() {
    const Mark start = Save();
    ParseModifiers();
    const bool found = TryParseType() && At(Identifier) && AtAny({OpenParen, LessThan}, 1);
    Restore(start);
    return found;
}

Modifiers Grammar::ParseModifiers() {
    Modifiers all = Modifiers::None;
    while (ModifierFlag(Kind()) != Modifiers::None) all |= ModifierFlag(Advance().kind);
    return all;
}

const MemberDeclaration* Grammar::TryParseMember() {
    const Nesting nesting(*this);
    const Mark start = Save();
    const Modifiers modifiers = ParseModifiers();
    MemberDeclaration* member = nullptr;
    if (At(ClassKeyword)) member = ParseTypeDeclaration<ClassDeclaration>();
    else if (At(StructKeyword)) member = ParseTypeDeclaration<StructDeclaration>();
    else if (At(InterfaceKeyword)) member = ParseTypeDeclaration<InterfaceDeclaration>();
    else if (At(EnumKeyword)) member = ParseEnum();
    else if (modifiers != Modifiers::None && At(Identifier) && Kind(1) == OpenParen) member = ParseConstructor();
    else member = TryParseTypedMember(modifiers, start);
    if (member) member->modifiers = modifiers;
    return member;
}

MemberDeclaration* Grammar::TryParseTypedMember(Modifiers modifiers, Mark start) {
    const SourceLocation at = Here();
    const TypeRef* type = TryParseType();
    if (!type) return Restore(start);
    if (At(ThisKeyword) && Kind(1) == OpenBracket) return ParseIndexer(at, type, modifiers);
    if (Accept(OperatorKeyword)) return TryParseOperator(at, type);
    if (!At(Identifier)) return Restore(start);
    if (AtAny({OpenParen, LessThan}, 1)) return ParseMethod(at, type, Name(Advance()));
    if (AtAny({OpenBrace, Arrow}, 1)) return ParseProperty(at, type, Name(Advance()));
    if (!AtAny({Semicolon, Comma, Equals}, 1)) return Restore(start);

    auto* field = Make<FieldDeclaration>(at, type, ParseDeclarators());
    field->declarators.front().location = at;
    Expect(Semicolon);
    return field;
}

template <class Declaration> MemberDeclaration* Grammar::ParseTypeDeclaration() {
    auto* type = Make<Declaration>(Take());
    type->name = ExpectIdentifier();
    type->typeParameters = ParseTypeParameters();
    if (Accept(Colon)) type->baseList = Separated([&] { return ParseType(); });
    type->constraintClauses = ParseConstraintClauses();
    Expect(OpenBrace);
    while (Before(CloseBrace)) {
        if (const MemberDeclaration* member = TryParseMember()) type->members.push_back(member);
        else ReportError("VYR0110", "Expected member declaration", Take());
    }
    Expect(CloseBrace);
    return type;
}

MemberDeclaration* Grammar::ParseEnum() {
    auto* type = Make<EnumDeclaration>(Take());
    type->name = ExpectIdentifier();
    if (Accept(Colon)) type->underlyingType = ParseType();
    Expect(OpenBrace);
    type->members = SeparatedUntil(CloseBrace, [&] {
        const SourceLocation at = Here();
        return EnumMember{ExpectIdentifier(), ParseExpressionAfter(Equals), at};
    });
    return type;
}

MemberDeclaration* Grammar::ParseConstructor() {
    auto* constructor = Make<ConstructorDeclaration>(Here());
    constructor->name = ExpectIdentifier();
    constructor->parameters = ParseParameterList();
    if (Accept(Colon)) {
        const bool isThis = Accept(ThisKeyword);
        if (!isThis && !Accept(BaseKeyword)) ReportError("VYR0113", "Expected 'base' or 'this'", Here());
        Expect(OpenParen);
        constructor->initializer = {isThis ? ConstructorInitializerKind::This : ConstructorInitializerKind::Base,
                                    ParseExpressionsUntil(CloseParen)};
    }
    constructor->body = ParseBlock();
    return constructor;
}

MethodDeclaration* Grammar::ParseMethod(const SourceLocation& at, const TypeRef* type, std::string name) {
    auto* method = Make<MethodDeclaration>(at, type, std::move(name));
    method->typeParameters = ParseTypeParameters();
    method->parameters = ParseParameterList();
    method->constraintClauses = ParseConstraintClauses();
    ParseMethodBody(*method, "Expected method body or ';'");
    return method;
}

void Grammar::ParseMethodBody(MethodDeclaration& method, std::string_view ifMissing) {
    if (Accept(Arrow)) method.expressionBody = ParseTerminatedExpression();
    else if (At(OpenBrace)) method.body = ParseBlock();
    else Expect(Semicolon, ifMissing);
}

const Expression* Grammar::ParseTerminatedExpression() {
    const Expression* expression = ParseBinaryExpression();
    Expect(Semicolon);
    return expression;
}

// Unlike other attempts, this one doesn't go back to the first token when it fails.
MemberDeclaration* Grammar::TryParseOperator(const SourceLocation& at, const TypeRef* type) {
    const TokenKind kind = IsAdjacentShiftRight() ? GreaterThanGreaterThan : Kind();
    if (!IsOverloadableOperator(kind)) {
        ReportError("VYR0160", "Unsupported operator overload", Take());
        return nullptr;
    }
    if (Advance().kind != kind) Advance();
    MethodDeclaration* method = ParseMethod(at, type, {});
    method->name = OperatorMethodName(kind, method->parameters.size());
    return method;
}

MemberDeclaration* Grammar::ParseIndexer(const SourceLocation& at, const TypeRef* type, Modifiers modifiers) {
    Expect(ThisKeyword);
    Expect(OpenBracket);
    auto* getter = Make<MethodDeclaration>(at, type, "get_Item");
    auto* setter = Make<MethodDeclaration>(at, Make<PredefinedTypeRef>(at, "void"), "set_Item");
    getter->modifiers = setter->modifiers = modifiers;
    getter->parameters = setter->parameters = SeparatedUntil(CloseBracket, [&] { return ParseParameter(); });
    setter->parameters.push_back({ParameterModifier::None, type, "value", nullptr, at});
    if (Accept(Arrow)) getter->expressionBody = ParseTerminatedExpression();
    else ParseIndexerAccessors(*getter, *setter);

    auto* indexer = Make<IndexerCarrier>(at);
    for (const MethodDeclaration* method : {getter, setter})
        if (method->body || method->expressionBody) indexer->methods.push_back(method);
    return indexer;
}

void Grammar::ParseIndexerAccessors(MethodDeclaration& getter, MethodDeclaration& setter) {
    Expect(OpenBrace);
    while (Before(CloseBrace)) {
        const SourceLocation at = Here();
        ParseModifiers();
        const TokenKind keyword = Advance().kind;
        if (keyword != GetKeyword && keyword != SetKeyword) {
            ReportError("VYR0150", "Expected 'get' or 'set' in indexer", at);
            break;
        }
        ParseMethodBody(keyword == GetKeyword ? getter : setter, "Expected accessor body or ';'");
    }
    Expect(CloseBrace);
}

MemberDeclaration* Grammar::ParseProperty(const SourceLocation& at, const TypeRef* type, std::string name) {
    auto* property = Make<PropertyDeclaration>(at, type, std::move(name));
    if (At(Arrow)) {
        const SourceLocation arrow = Take();
        property->accessors.push_back({AccessorKind::Get, Modifiers::None, nullptr, ParseTerminatedExpression(), arrow});
        return property;
    }
    Expect(OpenBrace);
    while (Before(CloseBrace)) {
        const size_t before = Save().position;
        property->accessors.push_back(ParseAccessor());
        if (Save().position == before) Advance();
    }
    Expect(CloseBrace);
    if (Accept(Equals)) property->initializer = ParseTerminatedExpression();
    return property;
}

AccessorDeclaration Grammar::ParseAccessor() {
    const SourceLocation at = Here();
    AccessorDeclaration accessor{AccessorKind::Get, ParseModifiers(), nullptr, nullptr, at};
    if (Accept(SetKeyword) || AcceptWord(u"init")) accessor.kind = AccessorKind::Set;
    else if (!Accept(GetKeyword)) ReportError("VYR0111", "Expected 'get' or 'set'", at);

    if (Accept(Arrow)) accessor.expressionBody = ParseTerminatedExpression();
    else if (At(OpenBrace)) accessor.body = ParseBlock();
    else if (!Accept(Semicolon)) ReportError("VYR0112", "Expected ';', '=>' or '{'", Here());
    return accessor;
}

std::vector<TypeParameter> Grammar::ParseTypeParameters() {
    if (!Accept(LessThan)) return {};
    std::vector<TypeParameter> parameters = Separated([&] {
        const SourceLocation at = Here();
        return TypeParameter{ExpectIdentifier(), at};
    });
    Expect(GreaterThan);
    return parameters;
}

std::vector<TypeParameterConstraintClause> Grammar::ParseConstraintClauses() {
    std::vector<TypeParameterConstraintClause> clauses;
    while (Accept(WhereKeyword)) {
        std::string name = ExpectIdentifier();
        Expect(Colon);
        clauses.push_back({std::move(name), Separated([&] { return ParseConstraint(); })});
    }
    return clauses;
}

TypeParameterConstraint Grammar::ParseConstraint() {
    if (Accept(ClassKeyword)) return {ConstraintKind::Class, nullptr};
    if (Accept(StructKeyword)) return {ConstraintKind::Struct, nullptr};
    const Mark start = Save();
    if (Accept(NewKeyword) && Accept(OpenParen) && Accept(CloseParen)) return {ConstraintKind::New, nullptr};
    Restore(start);
    return {ConstraintKind::NamedType, ParseType()};
}

std::vector<Parameter> Grammar::ParseParameterList() {
    Expect(OpenParen);
    return SeparatedUntil(CloseParen, [&] { return ParseParameter(); });
}

Parameter Grammar::ParseParameter() {
    const SourceLocation at = Here();
    ParameterModifier modifier = ParameterModifier::None;
    if (Accept(RefKeyword)) modifier = ParameterModifier::Ref;
    else if (Accept(OutKeyword)) modifier = ParameterModifier::Out;
    else if (Accept(InKeyword)) modifier = ParameterModifier::In;
    else if (Accept(ParamsKeyword)) modifier = ParameterModifier::Params;
    return {modifier, ParseType(), ExpectIdentifier(), ParseExpressionAfter(Equals), at};
}

}  // namespace game::scripting
