#pragma once

#include <span>
#include <string_view>

#include "game/scripting/bytecode/op_code.h"

namespace game::scripting {

// How an instruction is written, and what it does to the stack. Operands: k a constant, o one or none, l a local,
// c a cache, t a target, n a count of further values to take, 1 2 4 8 so many plain bytes.
struct Shape {
    std::string_view operands;
    int takes = 0, gives = 0;
    bool goesOn = true;

    static constexpr std::size_t SizeOf(char operand) {
        return operand == 'n' ? 1 : operand == 't' ? 4 : operand <= '8' ? std::size_t(operand - '0') : 2;
    }
    std::size_t Size() const {  // size of the whole instruction
        std::size_t size = 1;
        for (const char operand : operands) size += SizeOf(operand);
        return size;
    }
};
const Shape* ShapeOf(std::span<const uint8_t> code);  // shape of the first instruction in `code`; null: there is none

}  // namespace game::scripting
