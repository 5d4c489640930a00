#include "game/scripting/vm/operators.h"

#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/text_builder.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

using enum OpCode;

std::string_view MethodNameOf(OpCode op) {
    switch (op) {
        case Add: return "op_Addition";
        case Sub: return "op_Subtraction";
        case Mul: return "op_Multiply";
        case Div: return "op_Division";
        case Rem: return "op_Modulus";
        case Lt: return "op_LessThan";
        case Le: return "op_LessThanOrEqual";
        case Gt: return "op_GreaterThan";
        case Ge: return "op_GreaterThanOrEqual";
        case BitAnd: return "op_BitwiseAnd";
        case BitOr: return "op_BitwiseOr";
        case BitXor: return "op_ExclusiveOr";
        case Shl: return "op_LeftShift";
        case Shr: return "op_RightShift";
        case Neg: return "op_UnaryNegation";
        case Pos: return "op_UnaryPlus";
        case Inc: return "op_Increment";
        case Dec: return "op_Decrement";
        case Not: return "op_LogicalNot";
        case BitNot: return "op_OnesComplement";
        default: return "op_Equality";
    }
}

bool IsIntegral(const StackSlot& value) { return value.IsInt() || value.tag == ValueTag::Char; }

// How many operands must be converted; -1: the operator does not take them.
int ConversionsFor(const HostMember& method, Arguments operands) {
    if (method.kind != MemberKind::Method || !method.isStatic || !method.isPublic ||
        method.parameters.size() != operands.size())
        return -1;
    int conversions = 0;
    for (std::size_t i = 0; i < operands.size(); i++) {
        const HostType& wanted = *method.parameters[i].type;
        if (operands[i].IsNull() ? wanted.TakesNull() : TypeOf(operands[i]).Is(wanted)) continue;
        if (!operands[i].IsNumeric() || !wanted.IsNumeric() || (operands[i].IsFloat() && wanted.IsIntegral())) return -1;
        conversions++;
    }
    return conversions;
}

const HostMember* FindHostOperator(std::string_view name, Arguments operands) {
    const HostMember* best = nullptr;
    int fewest = INT32_MAX;
    const HostType* searched = nullptr;
    for (const StackSlot& operand : operands) {
        if (!operand.As<HostBox>() || std::exchange(searched, operand.obj->type) == operand.obj->type) continue;
        for (const HostMember* method : searched->Named(name))
            if (const int conversions = ConversionsFor(*method, operands);
                conversions >= 0 && conversions < fewest && method->owner == searched)
                best = method, fewest = conversions;
    }
    return best;
}

// Calls the operator that a class declares. No result: neither operand's class declares it.
std::optional<StackSlot> InvokeOperator(OpCode op, Arguments operands) {
    for (const StackSlot& operand : operands)
        if (const auto* object = operand.As<ScriptObject>()) {
            const ScriptMethod* const method = object->classOf->FindMethodRecursive(MethodNameOf(op), operands.size());
            if (!method || !method->isStatic) return {};
            return VM::RunScriptMethod(*method, {}, operands);
        }
    const HostMember* const method = FindHostOperator(MethodNameOf(op), operands);
    if (!method) return {};
    return InvokeHostMethod(*method, {}, operands);
}

// Null: there is no such operator, or it has returned null.
StackSlot InvokeBinaryOperator(OpCode op, const StackSlot& left, const StackSlot& right) {
    StackSlot operands[] = {left, right};
    return InvokeOperator(op, operands).value_or(StackSlot());
}

StackSlot Arithmetic(OpCode op, const StackSlot& left, const StackSlot& right) {
    if (IsIntegral(left) && IsIntegral(right)) {
        const int64_t result = IntegerArithmetic(op, left.i64, right.i64);
        const bool narrow = left.tag == ValueTag::I32 && right.tag == ValueTag::I32;
        return narrow ? StackSlot::FromI32(int32_t(result)) : StackSlot::FromI64(result);
    }
    if (left.IsNumeric() && right.IsNumeric())
        return StackSlot::FromF64(FloatArithmetic(op, left.AsDoubleUnchecked(), right.AsDoubleUnchecked()));
    if (auto* event = left.As<HostEventRef>(); event && (op == Add || op == Sub))
        return event->Apply(right, op == Add), left;
    if (StackSlot result = InvokeBinaryOperator(op, left, right); !result.IsNull()) return result;
    if (op == Add && (left.As<TextCell>() || right.As<TextCell>())) return ConcatStrings(left, right);

    constexpr std::string_view kVerbs[] = {"add", "subtract", "multiply", "divide", "modulo"};
    Fail("Cannot {} {} and {}", kVerbs[int(op) - int(Add)], TypeNameOf(left), TypeNameOf(right));
}

// Literals are 64 bits wide, so one that would fit 32 does not widen the other operand.
bool IsInt32Pair(const StackSlot& left, const StackSlot& right) {
    return left.IsInt() && right.IsInt() && (left.tag == ValueTag::I32 || right.tag == ValueTag::I32) &&
           std::in_range<int32_t>(left.i64) && std::in_range<int32_t>(right.i64);
}

StackSlot CheckedArithmetic(OpCode op, const StackSlot& left, const StackSlot& right) {
    if (op == Add && (left.As<TextCell>() || right.As<TextCell>())) return ConcatStrings(left, right);
    if (!IsIntegral(left) || !IsIntegral(right)) return Arithmetic(op, left, right);
    int64_t result;
    const bool overflows = op == Add   ? __builtin_add_overflow(left.i64, right.i64, &result)
                           : op == Sub ? __builtin_sub_overflow(left.i64, right.i64, &result)
                                       : __builtin_mul_overflow(left.i64, right.i64, &result);
    const bool narrow = IsInt32Pair(left, right);
    if (overflows || (narrow && !std::in_range<int32_t>(result))) RaiseOverflow();
    return narrow ? StackSlot::FromI32(int32_t(result)) : StackSlot::FromI64(result);
}

int64_t ExpectInteger(const StackSlot& value) {
    if (value.IsInt() || value.tag == ValueTag::Bool) return value.i64;
    if (value.tag == ValueTag::F64) return Truncate(value.f64);
    Fail("Expected integer, got {}", TypeNameOf(value));
}

StackSlot Bitwise(OpCode op, const StackSlot& left, const StackSlot& right) {
    if (left.As<ScriptObject>() || right.As<ScriptObject>())
        if (StackSlot result = InvokeBinaryOperator(op, left, right); !result.IsNull()) return result;
    const int64_t a = ExpectInteger(left), b = ExpectInteger(right);
    const int64_t result = op == BitAnd   ? a & b
                           : op == BitOr  ? a | b
                           : op == BitXor ? a ^ b
                           : op == Shl    ? int64_t(uint64_t(a) << (b & 63))
                                          : a >> (b & 63);
    // Two bools give a bool, or no condition could use `a | b`, nor a bool be updated with `|=`.
    const bool logical = left.tag == ValueTag::Bool && right.tag == ValueTag::Bool && op <= BitXor;
    return logical ? StackSlot::FromBool(result) : StackSlot::FromI64(result);
}

bool ValuesEqual(const StackSlot& left, const StackSlot& right) {
    if (left.IsInt() && right.IsInt()) return left.i64 == right.i64;
    if (left.IsNumeric() && right.IsNumeric()) return left.AsDoubleUnchecked() == right.AsDoubleUnchecked();
    if (IsAbsent(left) || IsAbsent(right)) return IsAbsent(left) && IsAbsent(right);
    if (const StackSlot said = InvokeBinaryOperator(Eq, left, right); said.tag == ValueTag::Bool) return said.i64;
    return ItemsEqual(left, right);
}

bool Ordered(OpCode op, const StackSlot& left, const StackSlot& right) {
    if (const StackSlot said = InvokeBinaryOperator(op, left, right); said.tag == ValueTag::Bool) return said.i64;
    const int order = CompareValues(left, right);
    return op == Lt ? order < 0 : op == Le ? order <= 0 : op == Gt ? order > 0 : order >= 0;
}

// Works on a number, and keeps its kind.
StackSlot OnNumber(OpCode op, StackSlot value) {
    const int step = op == Inc ? 1 : -1;
    if (op == CheckedNeg && value.IsInt() && value.i64 == (value.tag == ValueTag::I32 ? INT32_MIN : INT64_MIN))
        RaiseOverflow();
    if (value.IsFloat()) value.f64 = op == Inc || op == Dec ? value.f64 + step : -value.f64;
    else value.i64 = IntegerArithmetic(op == Inc || op == Dec ? Add : Mul, value.i64, step);

    if (value.tag == ValueTag::I32) value.i64 = int32_t(value.i64);
    if (value.tag == ValueTag::F32) value.f64 = float(value.f64);
    return value;
}

}  // namespace

StackSlot BinaryOperation(OpCode op, const StackSlot& left, const StackSlot& right) {
    if (op <= Rem) return Arithmetic(op, left, right);
    if (op <= CheckedMul) return CheckedArithmetic(OpCode(int(op) - int(CheckedAdd) + int(Add)), left, right);
    if (op <= Ne) return StackSlot::FromBool(ValuesEqual(left, right) == (op == Eq));
    if (op <= Ge) return StackSlot::FromBool(Ordered(op, left, right));
    return Bitwise(op, left, right);
}

StackSlot UnaryOperation(OpCode op, const StackSlot& value) {
    if (value.IsNumeric() && op != Pos && op != Not && op != BitNot) return OnNumber(op, value);
    if (op == CheckedNeg) op = Neg;
    StackSlot operand = value;
    if (std::optional<StackSlot> result = InvokeOperator(op, {&operand, 1})) return *result;
    switch (op) {
        case Pos: return value;
        case Inc: return Arithmetic(Add, value, StackSlot::FromI64(1));
        case Dec: return Arithmetic(Sub, value, StackSlot::FromI64(1));
        case Not: return StackSlot::FromBool(!ExpectBool(value));
        case BitNot: return StackSlot::FromI64(~ExpectInteger(value));
        default: Fail("Cannot negate {}", TypeNameOf(value));
    }
}

bool ExpectBool(const StackSlot& value) {
    if (value.tag != ValueTag::Bool) Fail("Expected bool, got {}", TypeNameOf(value));
    return value.i64;
}

}  // namespace game::scripting
