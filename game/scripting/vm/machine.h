#pragma once

#include <cstddef>

#include "game/scripting/bytecode/chunk.h"
#include "game/scripting/vm/budget.h"

namespace game::scripting {

struct TryHandler {
    int32_t position;           // place of the handler in the linked code
    const HostType* exception;  // null: any
};

// Runs linked code. Calls between methods of a script stay within one run: the registers of the called method begin at its
// arguments, and its result replaces them.
struct Machine {
    static constexpr std::size_t kMostRegisters = 1 << 20;

    // Zero bytes are null slots, so pages that no script reaches are never touched. Allocated memory would have to be filled
    // with zeros first.
    alignas(StackSlot) static inline std::byte memory[kMostRegisters * sizeof(StackSlot)];
    static inline StackSlot* const bottom = reinterpret_cast<StackSlot*>(memory);
    static inline StackSlot* const end = bottom + kMostRegisters;
    static inline StackSlot* top = bottom;                                           // registers from here on hold no cells
    static inline std::vector<TryHandler>& handlers = *new std::vector<TryHandler>;  // handlers of all runs, the newest last

    struct Frame {
        const Chunk* chunk;
        StackSlot* registers;
        const ScriptMethod* method;  // null in the outermost frame
        std::size_t firstHandler;

        std::size_t Size() const { return std::size_t(chunk->localCount + chunk->maxStack); }
    };
    Frame frame;
    int outermost = Budget::depth;
    StackSlot result{};
    mutable const Instruction* at = nullptr;  // the last instruction that went on to code which can fail

    int Line() const;  // line of the instruction `at`; 0: unknown

    // Goes on in a method of the script without a call of C++. False: it can't, so the general form must make the call.
    [[gnu::always_inline]] bool Enter(const Instruction* from, StackSlot* arguments, std::size_t count,
                                      const InlineCache::Entry& known) {
        const Chunk& body = *known.direct->body;
        StackSlot* const locals = arguments + body.localCount;
        if (Budget::depth >= Budget::MaxDepth || end - locals < body.maxStack || body.owner != frame.chunk->owner)
            return false;
        if (known.widens) Widen(*known.direct, arguments);
        for (StackSlot* local = arguments + count; local < locals; local++) local->tag = ValueTag::Null;
        callers_[Budget::depth++] = {from, frame};
        frame = {&body, arguments, known.direct, handlers.size()};
        top = locals + body.maxStack;
        Budget::fuel -= body.length + (body.localCount + body.maxStack) / 32;
        if (Budget::fuel < 0) [[unlikely]]
            Budget::CheckBudget();
        return true;
    }

    // Goes back to the calling method. Returns the instruction that made the call.
    const Instruction* Leave() {
        const Caller& caller = callers_[--Budget::depth];
        frame = caller.frame;
        top = frame.registers + frame.Size();
        return caller.from;
    }

    // Drops this frame's handlers up to the one that takes the exception, and leaves nothing but the exception on the stack.
    // // Null: none takes it.
    const Instruction* FindHandler(const StackSlot& exception);
    // After an exception, finds the handler in this frame or one that called it. Throws again if there is none.
    const Instruction* Recover(const std::exception_ptr&);

private:
    struct Caller {
        const Instruction* from;
        Frame frame;
    };
    static void Widen(const ScriptMethod&, StackSlot* arguments);

    static inline Caller callers_[Budget::MaxDepth];  // the calls that are going on, by depth
};

// A whole number where a float is declared must not go on to divide like a whole number.
inline bool MustWiden(const StackSlot& value, const HostType* declared) {
    return declared && declared->IsFloating() && value.IsInt();
}

StackSlot Interpret(const Chunk&, StackSlot* registers);  // runs the code until it returns or throws

// An instruction in its general form: operands from the stack code, values on the stack that ends at `top`.
void RunStackStep(OpCode, const uint8_t* operands, StackSlot* top, const Machine&);

}  // namespace game::scripting
