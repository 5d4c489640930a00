#pragma once

#include "game/scripting/vm/program.h"

namespace game::scripting {

// Runs code. Each call is one level of depth; the outermost sets budgets, sandbox and host for all within it.
// The caller holds the ScriptLock, and keeps alive what it passes.
struct VM {
    static StackSlot Execute(const Chunk&, const ScriptHost&);
    static StackSlot ExecuteLambda(const StackSlot& lambda, std::span<const StackSlot>);  // surplus arguments are ignored
    // Fills in defaults, and gives back what is passed by reference. A static method ignores `self`.
    static StackSlot RunScriptMethod(const ScriptMethod&, const StackSlot& self, Arguments = {});

    static StackSlot Instantiate(const ScriptType&, Arguments);
    // If there are no arguments, and the class has no fitting constructor, that of its base is called.
    static void RunConstructor(const ScriptType&, const StackSlot& self, Arguments);
    static StackSlot InvokeStatic(const ScriptType& container, std::string_view name, Arguments);

    // Makes all calls during its life one run, under the limits of that program. Within a run it does nothing.
    class Entry {
    public:
        explicit Entry(Program&, const ScriptHost* = nullptr);
        Entry(const Entry&) = delete;
        ~Entry();
        bool IsOutermost() const { return !outermost_.IsNull(); }

    private:
        StackSlot outermost_;
    };

    static bool IsRunning();
    static const ScriptHost& CurrentHost();

private:
    static StackSlot Run(const Chunk&, StackSlot* locals, const ScriptHost* = nullptr);
};

}  // namespace game::scripting
