#pragma once

#include "game/scripting/parsing/token_reader.h"
#include "game/scripting/syntax/declarations.h"
#include "game/scripting/syntax/patterns.h"
#include "game/scripting/syntax/types.h"

namespace game::scripting {

// The rules behind Parser; for this folder only. A Parse rule always gives a node. A TryParse rule gives null and goes back.
// A trap: C++ leaves the order of arguments open, so at most one argument of a call may read or look at tokens.
class Grammar : public TokenReader {
public:
    using TokenReader::TokenReader;

    void ParseCompilationUnit(CompilationUnit& unit);
    const Statement* ParseStatement();
    const Expression* ParseBinaryExpression(int minimum = 0);
    const Expression* ErrorLiteral(const SourceLocation& at);

private:
    // declarations.cpp
    const UsingDirective* ParseUsingDirective();
    const Statement* ParseTopLevelUsing(CompilationUnit& unit);
    const SyntaxNode* ParseTopLevelItem();
    bool IsTypeDeclarationAhead();
    bool LooksLikeMethodDeclaration();
    Modifiers ParseModifiers();
    const MemberDeclaration* TryParseMember();
    MemberDeclaration* TryParseTypedMember(Modifiers modifiers, Mark start);
    template <class Declaration> MemberDeclaration* ParseTypeDeclaration();
    MemberDeclaration* ParseEnum();
    MemberDeclaration* ParseConstructor();
    MethodDeclaration* ParseMethod(const SourceLocation& at, const TypeRef* type, std::string name);
    MemberDeclaration* TryParseOperator(const SourceLocation& at, const TypeRef* type);
    MemberDeclaration* ParseIndexer(const SourceLocation& at, const TypeRef* type, Modifiers modifiers);
    void ParseIndexerAccessors(MethodDeclaration& getter, MethodDeclaration& setter);
    MemberDeclaration* ParseProperty(const SourceLocation& at, const TypeRef* type, std::string name);
    AccessorDeclaration ParseAccessor();
    void ParseMethodBody(MethodDeclaration& method, std::string_view ifMissing);
    const Expression* ParseTerminatedExpression();
    std::vector<TypeParameter> ParseTypeParameters();
    std::vector<TypeParameterConstraintClause> ParseConstraintClauses();
    TypeParameterConstraint ParseConstraint();
    std::vector<Parameter> ParseParameterList();
    Parameter ParseParameter();

    // statements.cpp
    const Statement* ParseGeneralStatement();
    const Statement* Terminated(const Statement* statement);
    const Statement* ParseExpressionStatement();
    const BlockStatement* ParseBlock();
    Nodes<Statement> ParseStatementList();
    const Expression* ParseCondition(std::string_view ifNoParenthesis);
    const Statement* ParseIf();
    const Statement* ParseWhile();
    const Statement* ParseDo();
    const Statement* ParseFor();
    const Statement* ParseForeach();
    const Statement* ParseSwitch();
    SwitchLabel ParseSwitchLabel();
    const Statement* ParseTry();
    const Statement* ParseUsing();
    const Statement* ParseYield();

    // locals.cpp; the declarations leave their ';' to the caller
    struct DeconstructionTarget {
        std::string name;  // empty for a discard and for a list
        std::vector<DeconstructionTarget> elements;
    };
    bool IsUsingDeclaration();
    const Statement* ParseUsingResource();
    const Statement* ParseDeclarationOrExpression();
    const Statement* TryParseLocalFunction();
    const Statement* TryParseTypedLocalDeclaration();
    const Statement* ParseTypedLocalDeclaration();
    const Statement* ParseVarDeclaration();
    std::vector<VariableDeclarator> ParseDeclarators();
    DeconstructionTarget ParseDeconstructionTarget();
    void Deconstruct(const DeconstructionTarget& target, const Expression* value, StatementGroup& into);
    const Statement* Declare(const SourceLocation& at, std::string name, const Expression* value);

    // expressions.cpp
    TokenKind InfixKind() const;
    const Expression* ParseInfixOperator(const Expression* left, int precedence);
    const Expression* ParseInvocation(const SourceLocation& at, const Expression* target, Nodes<TypeRef> typeArguments);
    const Expression* ParseArgument();
    const Expression* ParseSwitchExpression(const Expression* operand);
    const Expression* ParseUnaryExpression();
    const Expression* ParseKeywordExpression();
    const Expression* ParseParenthesized();
    const Expression* ParseLambda();
    LambdaParameter ParseLambdaParameter();
    const Expression* ParseNew();
    void ParseInitializer(NewExpression& creation);
    ObjectInitializerMember ParseAnonymousMember();
    Nodes<Expression> ParseExpressionsUntil(TokenKind closer);
    const Expression* ParseExpressionAfter(TokenKind lead);  // null if `lead` doesn't come next

    // literals.cpp
    const Expression* TryParseLiteral();
    const Expression* ParseInterpolatedString();

    // types.cpp
    const TypeRef* TryParseType();
    const TypeRef* TryParseUnsuffixedType();
    std::optional<Nodes<TypeRef>> TryParseTypesUntil(TokenKind closer);
    std::optional<Nodes<TypeRef>> TryParseTypeArgumentList();
    const TypeRef* ParseType();
    const Pattern* ParsePattern() { return ParsePatternChain(false); }
    const Pattern* ParsePatternChain(bool isAnd);
    const Pattern* ParsePrimaryPattern();
    bool AtPredefinedType() const { return Kind() >= VoidKeyword && Kind() <= ObjectKeyword; }

    int tempCounter_ = 0;
};

// Adds a statement or member to a list; of a group, its statements.
template <class T> void AppendUnpacked(Nodes<T>& list, const T* item) {
    if (auto* group = item->template As<StatementGroup>())
        list.insert(list.end(), group->statements.begin(), group->statements.end());
    else list.push_back(item);
}

}  // namespace game::scripting
