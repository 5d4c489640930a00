#pragma once

#include "game/scripting/syntax/statements.h"

namespace VYRGames::Scripting::Syntax {

enum class ParameterModifier { None, Ref, Out, In, Params };
enum class ConstraintKind { Class, Struct, New, NamedType };
enum class AccessorKind { Get, Set };
enum class ConstructorInitializerKind { Base, This };

struct UsingDirective : Node<NodeKind::UsingDirective, SyntaxNode> {
    std::vector<std::string> Name;
    std::optional<std::string> Alias;
    bool IsStatic;
};

struct CompilationUnit : Node<NodeKind::CompilationUnit, SyntaxNode> {
    Nodes<UsingDirective> Usings;
    Nodes<SyntaxNode> Members;  // types, methods and statements, mixed
};

struct Parameter {
    ParameterModifier Modifier;
    const TypeRef* Type;
    std::string Name;
    const Expression* DefaultValue;  // may be null
    SourceLocation Location;
};

struct TypeParameter {
    std::string Name;
    SourceLocation Location;
};

struct TypeParameterConstraint {
    ConstraintKind Kind;
    const TypeRef* NamedType;  // may be null
};

struct TypeParameterConstraintClause {
    std::string TypeParameterName;
    std::vector<TypeParameterConstraint> Constraints;
};

struct ClassDeclaration : Node<NodeKind::ClassDeclaration, MemberDeclaration> {
    std::string Name;
    std::vector<TypeParameter> TypeParameters;
    std::vector<TypeParameterConstraintClause> ConstraintClauses;
    Nodes<TypeRef> BaseList;
    Nodes<MemberDeclaration> Members;
    bool IsStateMachine = false;  // a pass made it of the body of a method
    std::string MovedFrom{};      // and this is the class of that method, if it had one
};

struct StructDeclaration : Node<NodeKind::StructDeclaration, MemberDeclaration> {
    std::string Name;
    std::vector<TypeParameter> TypeParameters;
    std::vector<TypeParameterConstraintClause> ConstraintClauses;
    Nodes<TypeRef> BaseList;
    Nodes<MemberDeclaration> Members;
};

struct InterfaceDeclaration : Node<NodeKind::InterfaceDeclaration, MemberDeclaration> {
    std::string Name;
    std::vector<TypeParameter> TypeParameters;
    std::vector<TypeParameterConstraintClause> ConstraintClauses;
    Nodes<TypeRef> BaseList;
    Nodes<MemberDeclaration> Members;
};

struct EnumMember {
    std::string Name;
    const Expression* Value;  // may be null
    SourceLocation Location;
};

struct EnumDeclaration : Node<NodeKind::EnumDeclaration, MemberDeclaration> {
    std::string Name;
    const TypeRef* UnderlyingType;  // may be null
    std::vector<EnumMember> Members;
};

// Also an operator (op_Addition ...) or half an indexer. Has at most one of the two bodies.
struct MethodDeclaration : Node<NodeKind::MethodDeclaration, MemberDeclaration> {
    const TypeRef* ReturnType;
    std::string Name;
    std::vector<TypeParameter> TypeParameters;
    std::vector<TypeParameterConstraintClause> ConstraintClauses;
    std::vector<Parameter> Parameters;
    const BlockStatement* Body;
    const Expression* ExpressionBody;
    mutable bool IsLoweredStub = false;
};

struct FieldDeclaration : Node<NodeKind::FieldDeclaration, MemberDeclaration> {
    const TypeRef* DeclaredType;
    std::vector<VariableDeclarator> Declarators;
};

// An automatic accessor has neither body.
struct AccessorDeclaration {
    AccessorKind Kind;
    Syntax::Modifiers Modifiers;
    const BlockStatement* Body;
    const Expression* ExpressionBody;
    SourceLocation Location;
};

struct PropertyDeclaration : Node<NodeKind::PropertyDeclaration, MemberDeclaration> {
    const TypeRef* DeclaredType;
    std::string Name;
    std::vector<AccessorDeclaration> Accessors;
    const Expression* Initializer;  // may be null
};

struct ConstructorInitializer {
    ConstructorInitializerKind Kind;
    Nodes<Expression> Arguments;
};

struct ConstructorDeclaration : Node<NodeKind::ConstructorDeclaration, MemberDeclaration> {
    std::string Name;
    std::vector<Parameter> Parameters;
    std::optional<ConstructorInitializer> Initializer;
    const BlockStatement* Body;
};

struct IndexerCarrier : Node<NodeKind::IndexerCarrier, MemberDeclaration> {
    Nodes<MethodDeclaration> Methods;  // get_Item and set_Item, as far as they have bodies
};

}  // namespace VYRGames::Scripting::Syntax
