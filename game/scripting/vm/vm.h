#pragma once

#include "game/scripting/vm/program.h"

namespace VYRGames::Scripting::VirtualMachine {

// Runs code. Each call is one level of depth; the outermost sets budgets, sandbox and host for all within it.
// The caller holds the ScriptLock, and keeps what he passes alive.
struct VM {
    static constexpr std::size_t MaxStackSlots = 1 << 20;

    static StackSlot Execute(const Chunk&, const ScriptHost&);
    static StackSlot ExecuteLambda(const StackSlot& lambda, std::span<const StackSlot>);  // surplus arguments are ignored
    // Fills in defaults, and gives back what is passed by reference. A static method ignores `self`.
    static StackSlot RunScriptMethod(const ScriptMethod&, const StackSlot& self, Arguments = {});

    static StackSlot Instantiate(const ScriptType&, Arguments);
    // Without arguments a class that has no fitting constructor passes on to its base.
    static void RunConstructor(const ScriptType&, const StackSlot& self, Arguments);
    static StackSlot InvokeStatic(const ScriptType& container, std::string_view name, Arguments);

    // Makes all calls during its life one run, under the limits of that program. Within a run it does nothing.
    class Entry {
    public:
        explicit Entry(Program&, const ScriptHost* = nullptr);
        Entry(const Entry&) = delete;
        ~Entry();

    private:
        StackSlot outermost_;
    };

    static bool IsRunning();
    static const ScriptHost& CurrentHost();

private:
    static StackSlot Run(const Chunk&, StackSlot* locals, const ScriptHost* = nullptr);
};

struct TryHandler {
    int32_t HandlerPosition;
    const HostType* ExceptionType;  // null: any
};

// One run of a chunk, for the interpreter.
struct Activation {
    const Chunk& Code;
    StackSlot* const Locals;            // and after them its stack
    std::vector<TryHandler>& Handlers;  // of all runs, the newest last
    const std::size_t FirstHandler;

    // Drops handlers up to the one that takes the exception, and leaves that alone on the stack. -1: none does.
    int32_t FindHandler(const StackSlot& exception);
};
// Until it returns or throws. `depth`: how many values are on the stack.
StackSlot Interpret(Activation&, int32_t position, int depth);

}  // namespace VYRGames::Scripting::VirtualMachine
