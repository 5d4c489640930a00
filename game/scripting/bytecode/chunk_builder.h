#pragma once

#include <stdexcept>
#include <unordered_map>

#include "game/scripting/bytecode/chunk.h"

namespace game::scripting {

// More constants, locals, caches or arguments than an operand can count.
struct ChunkOverflow : std::length_error {
    using length_error::length_error;
};

class ChunkBuilder {
public:
    // Writes an instruction. Each operand takes as many bytes as its type. Gives the position of the first operand.
    template <class... Operands> int Emit(OpCode op, Operands... operands) {
        Write(op);
        const int first = Position();
        (Write(operands), ...);
        return first;
    }
    void PatchI32(int position, int32_t value) { std::memcpy(&chunk_.code[std::size_t(position)], &value, sizeof value); }

    uint16_t AddConstant(Constant);  // equal ones share an index
    uint16_t ReserveLocal();
    uint16_t ReserveInlineCache();
    static uint8_t Count(std::size_t arguments);
    int Position() const { return int(chunk_.code.size()); }

    Chunk Finish() { return std::move(chunk_); }

    int line = 0;  // line of the source for the next instructions

private:
    template <class T> void Write(T value) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&value);
        chunk_.code.insert(chunk_.code.end(), bytes, bytes + sizeof value);
        chunk_.lineInfo.resize(chunk_.code.size(), line);
    }

    Chunk chunk_;
    std::unordered_map<std::string, uint16_t> known_;
};

// Follows every way through the code: operands must be in range, and the stack and the open tries equally deep however an
// instruction is reached. Sets maxStack. False: the chunk must not run.
bool Verify(Chunk&);

}  // namespace game::scripting
