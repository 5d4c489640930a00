#pragma once

#include "game/scripting/syntax/statements.h"

namespace game::scripting {

enum class ParameterModifier { None, Ref, Out, In, Params };
enum class ConstraintKind { Class, Struct, New, NamedType };
enum class AccessorKind { Get, Set };
enum class ConstructorInitializerKind { Base, This };

struct UsingDirective : Node<NodeKind::UsingDirective, SyntaxNode> {
    std::vector<std::string> name;
    std::optional<std::string> alias;
    bool isStatic;
};

struct CompilationUnit : Node<NodeKind::CompilationUnit, SyntaxNode> {
    Nodes<UsingDirective> usings;
    Nodes<SyntaxNode> members;  // types, methods and statements, mixed
};

struct Parameter {
    ParameterModifier modifier;
    const TypeRef* type;
    std::string name;
    const Expression* defaultValue;  // may be null
    SourceLocation location;
};

struct TypeParameter {
    std::string name;
    SourceLocation location;
};

struct TypeParameterConstraint {
    ConstraintKind kind;
    const TypeRef* namedType;  // may be null
};

struct TypeParameterConstraintClause {
    std::string typeParameterName;
    std::vector<TypeParameterConstraint> constraints;
};

struct ClassDeclaration : Node<NodeKind::ClassDeclaration, MemberDeclaration> {
    std::string name;
    std::vector<TypeParameter> typeParameters;
    std::vector<TypeParameterConstraintClause> constraintClauses;
    Nodes<TypeRef> baseList;
    Nodes<MemberDeclaration> members;
    bool isStateMachine = false;  // true: a pass has made this class of a method's body
    std::string movedFrom{};      // for a state machine: the class that the method belonged to, if any
};

struct StructDeclaration : Node<NodeKind::StructDeclaration, MemberDeclaration> {
    std::string name;
    std::vector<TypeParameter> typeParameters;
    std::vector<TypeParameterConstraintClause> constraintClauses;
    Nodes<TypeRef> baseList;
    Nodes<MemberDeclaration> members;
};

struct InterfaceDeclaration : Node<NodeKind::InterfaceDeclaration, MemberDeclaration> {
    std::string name;
    std::vector<TypeParameter> typeParameters;
    std::vector<TypeParameterConstraintClause> constraintClauses;
    Nodes<TypeRef> baseList;
    Nodes<MemberDeclaration> members;
};

struct EnumMember {
    std::string name;
    const Expression* value;  // may be null
    SourceLocation location;
};

struct EnumDeclaration : Node<NodeKind::EnumDeclaration, MemberDeclaration> {
    std::string name;
    const TypeRef* underlyingType;  // may be null
    std::vector<EnumMember> members;
};

// A method, an operator (op_Addition ...) or half an indexer. Has at most one of the two bodies.
struct MethodDeclaration : Node<NodeKind::MethodDeclaration, MemberDeclaration> {
    const TypeRef* returnType;
    std::string name;
    std::vector<TypeParameter> typeParameters;
    std::vector<TypeParameterConstraintClause> constraintClauses;
    std::vector<Parameter> parameters;
    const BlockStatement* body;
    const Expression* expressionBody;
    mutable bool isLoweredStub = false;
};

struct FieldDeclaration : Node<NodeKind::FieldDeclaration, MemberDeclaration> {
    const TypeRef* declaredType;
    std::vector<VariableDeclarator> declarators;
};

// An automatic accessor has neither body.
struct AccessorDeclaration {
    AccessorKind kind;
    scripting::Modifiers modifiers;
    const BlockStatement* body;
    const Expression* expressionBody;
    SourceLocation location;
};

struct PropertyDeclaration : Node<NodeKind::PropertyDeclaration, MemberDeclaration> {
    const TypeRef* declaredType;
    std::string name;
    std::vector<AccessorDeclaration> accessors;
    const Expression* initializer;  // may be null
};

struct ConstructorInitializer {
    ConstructorInitializerKind kind;
    Nodes<Expression> arguments;
};

struct ConstructorDeclaration : Node<NodeKind::ConstructorDeclaration, MemberDeclaration> {
    std::string name;
    std::vector<Parameter> parameters;
    std::optional<ConstructorInitializer> initializer;
    const BlockStatement* body;
};

struct IndexerCarrier : Node<NodeKind::IndexerCarrier, MemberDeclaration> {
    // get_Item, set_Item or both: whichever the script gives a body.
    Nodes<MethodDeclaration> methods;
};

}  // namespace game::scripting
