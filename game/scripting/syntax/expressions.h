#pragma once

#include <cstdint>
#include <variant>

#include "game/scripting/syntax/node.h"

namespace VYRGames::Scripting::Syntax {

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
    LiteralKind Kind;
    LiteralValue Value;
    std::u16string Text;  // as it was written
};

struct IdentifierExpression : Node<NodeKind::IdentifierExpression, Expression> {
    std::string Name;  // also the keyword of a predefined type, as in int.Parse(s)
};

struct ThisExpression : Node<NodeKind::ThisExpression, Expression> {};

struct BaseExpression : Node<NodeKind::BaseExpression, Expression> {
    // Set where the code was moved out of its class: the object to use in place of this, and the class whose base is meant.
    const Expression* Receiver;
    std::string Owner;
};

struct ParenthesizedExpression : Node<NodeKind::ParenthesizedExpression, Expression> {
    const Expression* Inner;
};

struct MemberAccessExpression : Node<NodeKind::MemberAccessExpression, Expression> {
    const Expression* Target;
    std::string MemberName;
    bool IsNullConditional;
};

struct IndexExpression : Node<NodeKind::IndexExpression, Expression> {
    const Expression* Target;
    Nodes<Expression> Arguments;
};

struct InvocationExpression : Node<NodeKind::InvocationExpression, Expression> {
    const Expression* Target;
    Nodes<TypeRef> TypeArguments;
    Nodes<Expression> Arguments;
};

struct BinaryExpression : Node<NodeKind::BinaryExpression, Expression> {
    BinaryOperator Operator;
    const Expression* Left;
    const Expression* Right;
};

struct UnaryExpression : Node<NodeKind::UnaryExpression, Expression> {
    UnaryOperator Operator;
    const Expression* Operand;
};

struct AssignmentExpression : Node<NodeKind::AssignmentExpression, Expression> {
    AssignmentOperator Operator;
    const Expression* Target;
    const Expression* Value;
};

struct ConditionalExpression : Node<NodeKind::ConditionalExpression, Expression> {
    const Expression* Condition;
    const Expression* WhenTrue;
    const Expression* WhenFalse;
};

struct CastExpression : Node<NodeKind::CastExpression, Expression> {
    const TypeRef* TargetType;
    const Expression* Operand;
};

struct ObjectInitializerMember {
    std::string Name;
    const Expression* Value;
    SourceLocation Location;
};

struct CollectionInitializerElement {
    Nodes<Expression> Arguments;
    SourceLocation Location;
};

struct NewExpression : Node<NodeKind::NewExpression, Expression> {
    const TypeRef* TargetType;
    Nodes<Expression> Arguments;
    std::optional<std::vector<ObjectInitializerMember>> ObjectInitializers;
    std::optional<std::vector<CollectionInitializerElement>> CollectionInitializers;
};

struct ArrayCreationExpression : Node<NodeKind::ArrayCreationExpression, Expression> {
    const TypeRef* ElementType;
    const Expression* SizeExpression;  // may be null
    std::optional<Nodes<Expression>> Initializer;
};

struct AnonymousObjectCreationExpression : Node<NodeKind::AnonymousObjectCreationExpression, Expression> {
    std::vector<ObjectInitializerMember> Members;
};

struct TupleExpression : Node<NodeKind::TupleExpression, Expression> {
    Nodes<Expression> Elements;
};

// Either text or a hole.
struct InterpolationPart {
    std::u16string Text;
    const Syntax::Expression* Expression;  // may be null
    std::optional<std::u16string> FormatSpec;

    bool IsText() const { return !Expression; }
};

struct InterpolatedStringExpression : Node<NodeKind::InterpolatedStringExpression, Expression> {
    std::vector<InterpolationPart> Parts;
};

struct RefArgumentExpression : Node<NodeKind::RefArgumentExpression, Expression> {
    bool IsOut;
    const Expression* Inner;
};

struct TypeofExpression : Node<NodeKind::TypeofExpression, Expression> {
    const TypeRef* TargetType;
};

struct DefaultExpression : Node<NodeKind::DefaultExpression, Expression> {
    const TypeRef* TargetType;  // may be null
};

struct NameofExpression : Node<NodeKind::NameofExpression, Expression> {
    const Expression* Operand;
};

// Tests for either a type, which it may bind to a name, or a pattern.
struct IsExpression : Node<NodeKind::IsExpression, Expression> {
    const Expression* Operand;
    const TypeRef* TargetType;  // may be null
    std::optional<std::string> PatternName;
    const Syntax::Pattern* Pattern;  // may be null
};

struct AsExpression : Node<NodeKind::AsExpression, Expression> {
    const Expression* Operand;
    const TypeRef* TargetType;
};

struct LambdaParameter {
    std::string Name;
    const TypeRef* Type;  // may be null
    SourceLocation Location;
};

// Has exactly one of the two bodies.
struct LambdaExpression : Node<NodeKind::LambdaExpression, Expression> {
    std::vector<LambdaParameter> Parameters;
    const Expression* ExpressionBody;
    const BlockStatement* BlockBody;
};

struct AwaitExpression : Node<NodeKind::AwaitExpression, Expression> {
    const Expression* Operand;
};

struct CheckedExpression : Node<NodeKind::CheckedExpression, Expression> {
    bool IsChecked;
    const Expression* Operand;
};

struct SwitchExpressionArm {
    const Syntax::Pattern* Pattern;
    const Expression* Guard;  // may be null
    const Expression* Result;
    SourceLocation Location;
};

struct SwitchExpression : Node<NodeKind::SwitchExpression, Expression> {
    const Expression* Operand;
    std::vector<SwitchExpressionArm> Arms;
};

// Evaluates its arguments, then does one operation of the debugger. The parser makes none.
struct DebugOpExpression : Node<NodeKind::DebugOpExpression, Expression> {
    DebugOp Op;
    Nodes<Expression> Arguments;
    std::string HandledExceptions;
    std::optional<std::string> MethodName;
    std::optional<std::string> TypeName;
};

}  // namespace VYRGames::Scripting::Syntax
