#pragma once

#include <cmath>

#include "game/scripting/bytecode/op_code.h"
#include "game/scripting/vm/stack_slot.h"

namespace game::scripting {

// Integers wrap, and never trap: x / 0 is 0, x % 0 is x.
constexpr int64_t IntegerArithmetic(OpCode op, int64_t a, int64_t b) {
    switch (op) {
        case OpCode::Add: return int64_t(uint64_t(a) + uint64_t(b));
        case OpCode::Sub: return int64_t(uint64_t(a) - uint64_t(b));
        case OpCode::Mul: return int64_t(uint64_t(a) * uint64_t(b));
        case OpCode::Div: return b == 0 ? 0 : b == -1 ? int64_t(0 - uint64_t(a)) : a / b;
        default: return b == 0 ? a : b == -1 ? 0 : a % b;
    }
}

inline double FloatArithmetic(OpCode op, double a, double b) {
    switch (op) {
        case OpCode::Add: return a + b;
        case OpCode::Sub: return a - b;
        case OpCode::Mul: return a * b;
        case OpCode::Div: return a / b;
        default: return std::fmod(a, b);
    }
}

// Any operator on any values, those that classes and host types declare included. The interpreter takes short cuts for
// numbers, which must give the same.
StackSlot BinaryOperation(OpCode, const StackSlot& left, const StackSlot& right);
StackSlot UnaryOperation(OpCode, const StackSlot&);

bool ExpectBool(const StackSlot&);  // throws unless the value is a bool

}  // namespace game::scripting
