#pragma once

#include <cstdint>
#include <variant>

#include "game/scripting/syntax/node.h"

namespace game::scripting {

enum class LiteralKind { Integer, Float, String, Char, Boolean, Null };
using LiteralValue = std::variant<std::monostate, int64_t, double, std::u16string, char16_t, bool>;

enum class BinaryOperator {
    Add,
    Subtract,
    Multiply,
    Divide,
    Modulo,
    Equal,
    NotEqual,
    LessThan,
    LessEqual,
    GreaterThan,
    GreaterEqual,
    LogicalAnd,
    LogicalOr,
    BitwiseAnd,
    BitwiseOr,
    BitwiseXor,
    LeftShift,
    RightShift,
    NullCoalescing
};
enum class UnaryOperator { Plus, Negate, LogicalNot, BitwiseNot, PreIncrement, PreDecrement, PostIncrement, PostDecrement };
enum class AssignmentOperator {
    Assign,
    AddAssign,
    SubtractAssign,
    MultiplyAssign,
    DivideAssign,
    ModuloAssign,
    AndAssign,
    OrAssign,
    XorAssign,
    LeftShiftAssign,
    RightShiftAssign,
    NullCoalescingAssign
};
enum class DebugOp : uint8_t { Enter, Step, EndStep, Fault, Decide, Leave, Unwind };

struct BlockStatement;

// An expression that could not be read is a null literal with the text "<error>".
struct LiteralExpression : Node<NodeKind::LiteralExpression, Expression> {
    LiteralKind kind;
    LiteralValue value;
    std::u16string text;  // the literal as the script spells it
};

struct IdentifierExpression : Node<NodeKind::IdentifierExpression, Expression> {
    std::string name;  // also the keyword of a predefined type, as in int.Parse(s)
};

struct ThisExpression : Node<NodeKind::ThisExpression, Expression> {};

struct BaseExpression : Node<NodeKind::BaseExpression, Expression> {
    // Set where the code was moved out of its class: the object to use in place of this, and the class whose base is meant.
    const Expression* receiver;
    std::string owner;
};

struct ParenthesizedExpression : Node<NodeKind::ParenthesizedExpression, Expression> {
    const Expression* inner;
};

struct MemberAccessExpression : Node<NodeKind::MemberAccessExpression, Expression> {
    const Expression* target;
    std::string memberName;
    bool isNullConditional;
};

struct IndexExpression : Node<NodeKind::IndexExpression, Expression> {
    const Expression* target;
    Nodes<Expression> arguments;
};

struct InvocationExpression : Node<NodeKind::InvocationExpression, Expression> {
    const Expression* target;
    Nodes<TypeRef> typeArguments;
    Nodes<Expression> arguments;
};

struct BinaryExpression : Node<NodeKind::BinaryExpression, Expression> {
    BinaryOperator op;
    const Expression* left;
    const Expression* right;
};

struct UnaryExpression : Node<NodeKind::UnaryExpression, Expression> {
    UnaryOperator op;
    const Expression* operand;
};

struct AssignmentExpression : Node<NodeKind::AssignmentExpression, Expression> {
    AssignmentOperator op;
    const Expression* target;
    const Expression* value;
};

struct ConditionalExpression : Node<NodeKind::ConditionalExpression, Expression> {
    const Expression* condition;
    const Expression* whenTrue;
    const Expression* whenFalse;
};

struct CastExpression : Node<NodeKind::CastExpression, Expression> {
    const TypeRef* targetType;
    const Expression* operand;
};

struct ObjectInitializerMember {
    std::string name;
    const Expression* value;
    SourceLocation location;
};

struct CollectionInitializerElement {
    Nodes<Expression> arguments;
    SourceLocation location;
};

struct NewExpression : Node<NodeKind::NewExpression, Expression> {
    const TypeRef* targetType;
    Nodes<Expression> arguments;
    std::optional<std::vector<ObjectInitializerMember>> objectInitializers;
    std::optional<std::vector<CollectionInitializerElement>> collectionInitializers;
};

struct ArrayCreationExpression : Node<NodeKind::ArrayCreationExpression, Expression> {
    const TypeRef* elementType;
    const Expression* sizeExpression;  // may be null
    std::optional<Nodes<Expression>> initializer;
};

struct AnonymousObjectCreationExpression : Node<NodeKind::AnonymousObjectCreationExpression, Expression> {
    std::vector<ObjectInitializerMember> members;
};

struct TupleExpression : Node<NodeKind::TupleExpression, Expression> {
    Nodes<Expression> elements;
};

// Either text or a hole.
struct InterpolationPart {
    std::u16string text;
    const scripting::Expression* expression;  // may be null
    std::optional<std::u16string> formatSpec;

    bool IsText() const { return !expression; }
};

struct InterpolatedStringExpression : Node<NodeKind::InterpolatedStringExpression, Expression> {
    std::vector<InterpolationPart> parts;
};

struct RefArgumentExpression : Node<NodeKind::RefArgumentExpression, Expression> {
    bool isOut;
    const Expression* inner;
};

struct TypeofExpression : Node<NodeKind::TypeofExpression, Expression> {
    const TypeRef* targetType;
};

struct DefaultExpression : Node<NodeKind::DefaultExpression, Expression> {
    const TypeRef* targetType;  // may be null
};

struct NameofExpression : Node<NodeKind::NameofExpression, Expression> {
    const Expression* operand;
};

// Tests for either a type, which it may bind to a name, or a pattern.
struct IsExpression : Node<NodeKind::IsExpression, Expression> {
    const Expression* operand;
    const TypeRef* targetType;  // may be null
    std::optional<std::string> patternName;
    const scripting::Pattern* pattern;  // may be null
};

struct AsExpression : Node<NodeKind::AsExpression, Expression> {
    const Expression* operand;
    const TypeRef* targetType;
};

struct LambdaParameter {
    std::string name;
    const TypeRef* type;  // may be null
    SourceLocation location;
};

// Has exactly one of the two bodies.
struct LambdaExpression : Node<NodeKind::LambdaExpression, Expression> {
    std::vector<LambdaParameter> parameters;
    const Expression* expressionBody;
    const BlockStatement* blockBody;
};

struct AwaitExpression : Node<NodeKind::AwaitExpression, Expression> {
    const Expression* operand;
};

struct CheckedExpression : Node<NodeKind::CheckedExpression, Expression> {
    bool isChecked;
    const Expression* operand;
};

struct SwitchExpressionArm {
    const scripting::Pattern* pattern;
    const Expression* guard;  // may be null
    const Expression* result;
    SourceLocation location;
};

struct SwitchExpression : Node<NodeKind::SwitchExpression, Expression> {
    const Expression* operand;
    std::vector<SwitchExpressionArm> arms;
};

// Evaluates its arguments, then does one operation of the debugger. The parser makes none.
struct DebugOpExpression : Node<NodeKind::DebugOpExpression, Expression> {
    DebugOp op;
    Nodes<Expression> arguments;
    std::string handledExceptions;
    std::optional<std::string> methodName;
    std::optional<std::string> typeName;
};

}  // namespace game::scripting
