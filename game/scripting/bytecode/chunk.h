#pragma once

#include <variant>

#include "game/scripting/binding/script_type.h"
#include "game/scripting/bytecode/instruction.h"
#include "game/scripting/bytecode/op_code.h"

namespace game::scripting {

// The locals that a statement sees, by ascending slot.
struct DebugLocalNames {
    std::vector<std::string> names;
    std::vector<int> slots;
};

using Constant = std::variant<StackSlot, std::string, const HostType*, TypeList, const HostMember*, const ScriptType*,
                              const Chunk*, DebugLocalNames>;

// Remembers what a name in the code stood for, for the last two types that it was used with.
struct InlineCache {
    static constexpr uint64_t kAnyArguments = UINT64_MAX;

    struct Entry {
        uint64_t receiverType = 0;               // the Id of a HostType or a ScriptType
        uint64_t argumentTypes = kAnyArguments;  // types of the arguments, if they decided between overloads
        const HostMember* member = nullptr;
        bool isExtension = false;  // a static method that gets the receiver first
        const ScriptMethod* method = nullptr;
        const ScriptField* field = nullptr;
        const ScriptMethod* direct = nullptr;  // `method`, if it can run on the arguments where they lie
        bool widens = false;  // true: `direct` has parameters that are floats, so whole numbers must be converted
    };

    const Entry* TryHit(uint64_t receiverType) const {
        return newest.receiverType == receiverType ? &newest : older.receiverType == receiverType ? &older : nullptr;
    }
    const Entry& Insert(const Entry& entry) {
        older = newest;
        return newest = entry;
    }

    Entry newest, older;
};

// The code of one body. It has been verified, so the interpreter checks no operand and no depth of the stack.
struct Chunk {
    Program* owner = nullptr;
    std::vector<uint8_t> code;
    std::vector<Instruction> linked;  // the code that the machine runs
    int length = 0;                   // instructions in `code`: what the budgets count
    std::vector<Constant> constants;
    // lines of the source: for each byte of the code, and once it is linked, for each instruction
    std::vector<int> lineInfo;
    mutable std::vector<InlineCache> caches;
    int localCount = 0;
    int maxStack = 0;

    // These are only used for lambdas:
    std::vector<int> captureSlots;            // the locals that get the captured values
    int ownSlot = -1;                         // the local that gets the lambda itself, if it calls itself
    const ScriptMethod* standsFor = nullptr;  // set if the lambda does nothing but call this method

    template <class T> const T& ReadConstant(const uint8_t*& code) const {
        return std::get<T>(constants[Read<uint16_t>(code)]);
    }
};

}  // namespace game::scripting
