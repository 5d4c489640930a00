#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/machine.h"

namespace VYRGames::Scripting::VirtualMachine {

void Machine::Widen(const ScriptMethod& method, StackSlot* arguments) {
    arguments += !method.IsStatic;
    for (const Binding::ScriptMethodParameter& declared : method.Parameters) {
        if (MustWiden(*arguments, declared.DeclaredType)) ConvertArgument(*arguments, *declared.DeclaredType);
        arguments++;
    }
}

const Instruction* Machine::FindHandler(const StackSlot& exception) {
    while (handlers.size() > frame.firstHandler) {
        const TryHandler handler = handlers.back();
        handlers.pop_back();
        if (handler.exception && !TypeOf(exception).Is(*handler.exception)) continue;
        StackSlot* const stack = frame.registers + frame.chunk->LocalCount;
        for (StackSlot& slot : std::span(stack, std::size_t(frame.chunk->MaxStack))) slot = {};
        *stack = exception;
        return &frame.chunk->Linked[std::size_t(handler.position)];
    }
    return nullptr;
}

// What no script could have caught goes on as it came.
const Instruction* Machine::Recover(const std::exception_ptr& failure) {
    StackSlot exception;
    for (;;) {
        if (handlers.size() > frame.firstHandler) {
            if (exception.IsNull()) exception = ExceptionFrom(failure);
            if (const Instruction* handler = FindHandler(exception)) return handler;
        }
        if (Budget::Depth == outermost) break;
        for (StackSlot& slot : std::span(frame.registers, frame.Size())) slot = {};
        Leave();
    }
    if (exception.IsNull()) std::rethrow_exception(failure);
    Throw(exception);
}

StackSlot Interpret(const Chunk& chunk, StackSlot* registers) {
    Machine machine{{&chunk, registers, nullptr, Machine::handlers.size()}};
    const Instruction* at = chunk.Linked.data();
    Budget::Fuel -= chunk.Length;
    for (;;) {
        std::exception_ptr failure;
        try {
            if (Budget::Fuel < 0) Budget::CheckBudget();
            at->run(at, machine.frame.registers, machine);
            return std::move(machine.result);
        } catch (...) {
            failure = std::current_exception();
        }
        at = machine.Recover(failure);
    }
}

}  // namespace VYRGames::Scripting::VirtualMachine
