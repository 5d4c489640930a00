#pragma once

#include <variant>

#include "game/scripting/binding/script_type.h"
#include "game/scripting/bytecode/instruction.h"
#include "game/scripting/bytecode/op_code.h"

namespace VYRGames::Scripting::VirtualMachine {

using Binding::ScriptField;
using Binding::ScriptMethod;
using Binding::ScriptType;

// The locals that a statement sees, by ascending slot.
struct DebugLocalNames {
    std::vector<std::string> Names;
    std::vector<int> Slots;
};

using Constant = std::variant<StackSlot, std::string, const HostType*, TypeList, const HostMember*, const ScriptType*,
                              const Chunk*, DebugLocalNames>;

// What one place in the code found by name, for the last two types that it met.
struct InlineCache {
    static constexpr uint64_t kAnyArguments = UINT64_MAX;

    struct Entry {
        uint64_t ReceiverType = 0;               // the Id of a HostType or a ScriptType
        uint64_t ArgumentTypes = kAnyArguments;  // where they decided between overloads
        const HostMember* Member = nullptr;
        bool IsExtension = false;  // a static method that gets the receiver first
        const ScriptMethod* Method = nullptr;
        const ScriptField* Field = nullptr;
        const ScriptMethod* Direct = nullptr;  // Method, if it can run on the arguments where they lie
        bool Widens = false;                   // and some of its parameters are floats: whole numbers become some
    };

    const Entry* TryHit(uint64_t receiverType) const {
        return Newest.ReceiverType == receiverType ? &Newest : Older.ReceiverType == receiverType ? &Older : nullptr;
    }
    const Entry& Insert(const Entry& entry) {
        Older = Newest;
        return Newest = entry;
    }

    Entry Newest, Older;
};

// The code of one body. It has been verified, so the interpreter checks no operand and no depth of the stack.
struct Chunk {
    Program* Owner = nullptr;
    std::vector<uint8_t> Code;
    std::vector<Instruction> Linked;  // what runs
    int Length = 0;                   // instructions in Code: what the budgets count
    std::vector<Constant> Constants;
    std::vector<int> LineInfo;  // of each byte
    mutable std::vector<InlineCache> Caches;
    int LocalCount = 0;
    int MaxStack = 0;

    // Of a lambda.
    std::vector<int> CaptureSlots;            // the locals that get what it captured
    int OwnSlot = -1;                         // the local that gets the lambda itself, if it calls itself
    const ScriptMethod* StandsFor = nullptr;  // if all it does is call this

    template <class T> const T& ReadConstant(const uint8_t*& code) const {
        return std::get<T>(Constants[Read<uint16_t>(code)]);
    }
};

}  // namespace VYRGames::Scripting::VirtualMachine
