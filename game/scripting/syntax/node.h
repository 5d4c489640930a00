#pragma once

#include <optional>
#include <vector>

#include "engine/core/flags.h"
#include "game/scripting/diagnostic.h"

namespace game::scripting {
class HostType;

enum class NodeKind {
    PredefinedTypeRef,
    NamedTypeRef,
    ArrayTypeRef,
    NullableTypeRef,
    TupleTypeRef,
    LiteralExpression,
    IdentifierExpression,
    ThisExpression,
    BaseExpression,
    ParenthesizedExpression,
    MemberAccessExpression,
    IndexExpression,
    InvocationExpression,
    BinaryExpression,
    UnaryExpression,
    AssignmentExpression,
    ConditionalExpression,
    CastExpression,
    NewExpression,
    ArrayCreationExpression,
    AnonymousObjectCreationExpression,
    TupleExpression,
    InterpolatedStringExpression,
    RefArgumentExpression,
    TypeofExpression,
    DefaultExpression,
    NameofExpression,
    IsExpression,
    AsExpression,
    LambdaExpression,
    AwaitExpression,
    CheckedExpression,
    SwitchExpression,
    DebugOpExpression,
    TypePattern,
    ConstantPattern,
    VarPattern,
    DiscardPattern,
    NotPattern,
    BinaryPattern,
    RelationalPattern,
    BlockStatement,
    StatementGroup,
    ExpressionStatement,
    LocalVariableDeclaration,
    IfStatement,
    WhileStatement,
    DoWhileStatement,
    ForStatement,
    ForeachStatement,
    ReturnStatement,
    BreakStatement,
    ContinueStatement,
    ThrowStatement,
    TryStatement,
    UsingStatement,
    SwitchStatement,
    CheckedStatement,
    YieldStatement,
    LabeledStatement,
    GotoStatement,
    DebugStepStatement,
    DebugEnterStatement,
    UsingDirective,
    CompilationUnit,
    ClassDeclaration,
    StructDeclaration,
    InterfaceDeclaration,
    EnumDeclaration,
    MethodDeclaration,
    FieldDeclaration,
    PropertyDeclaration,
    ConstructorDeclaration,
    IndexerCarrier,
};

enum class Modifiers {
    None = 0,
    Public = 1,
    Private = 2,
    Protected = 4,
    Internal = 8,
    Static = 16,
    Readonly = 32,
    Const = 64,
    Sealed = 128,
    Abstract = 256,
    Virtual = 512,
    Override = 1024,
    Async = 2048
};
constexpr void AreFlags(Modifiers) {}
using engine::operator|;
using engine::operator|=;
using engine::operator&;

// Nodes are plain data and do not change: a pass builds new ones around the parts that it keeps.
// It switches over `tag`, or asks As<IfStatement>().
struct SyntaxNode {
    NodeKind tag;
    SourceLocation location;  // place of one token: the first of a statement, the operator of an infix expression

    template <class T> const T* As() const { return tag == T::tag ? static_cast<const T*>(this) : nullptr; }
    bool IsStatement() const { return tag >= NodeKind::BlockStatement && tag <= NodeKind::DebugEnterStatement; }
};

struct Expression : SyntaxNode {
    mutable const HostType* resolvedType = nullptr;  // set if the semantic analyzer could determine it
};
struct Statement : SyntaxNode {};
struct Pattern : SyntaxNode {};

struct TypeRef : SyntaxNode {
    std::string ToString() const;  // Dictionary<string, int[]>
};

struct MemberDeclaration : SyntaxNode {
    scripting::Modifiers modifiers = scripting::Modifiers::None;
};

// Ties a node class to its tag.
template <NodeKind kind, class Family> struct Node : Family {
    static constexpr NodeKind tag = kind;
    using Head = Node;

    explicit Node(const SourceLocation& location) : Family{SyntaxNode{kind, location}} {}
};

template <class T> using Nodes = std::vector<const T*>;

// Owns all syntax nodes of one compilation, so that trees can share them.
class SyntaxArena {
public:
    // The fields go in the order in which the class declares them.
    template <class T, class... Fields> T* Make(const SourceLocation& location, Fields&&... fields) {
        return Keep(T(typename T::Head(location), std::forward<Fields>(fields)...));
    }
    // Keep(*node) is a copy that a pass may still change.
    template <class T> T* Keep(T value) {
        T* node = new T(std::move(value));
        nodes_.push_back(Owner(node, [](SyntaxNode* dead) { delete static_cast<T*>(dead); }));
        return node;
    }

    size_t Count() const { return nodes_.size(); }
    // Frees the nodes made since Count() gave this number.
    void Truncate(size_t count) { nodes_.erase(nodes_.begin() + count, nodes_.end()); }

private:
    using Owner = std::unique_ptr<SyntaxNode, void (*)(SyntaxNode*)>;
    std::vector<Owner> nodes_;
};

}  // namespace game::scripting
