#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/machine.h"

namespace game::scripting {

void Machine::Widen(const ScriptMethod& method, StackSlot* arguments) {
    arguments += !method.isStatic;
    for (const ScriptMethodParameter& declared : method.parameters) {
        if (MustWiden(*arguments, declared.declaredType)) ConvertArgument(*arguments, *declared.declaredType);
        arguments++;
    }
}

int Machine::Line() const {
    const std::vector<Instruction>& code = frame.chunk->linked;
    const bool isHere = at && at >= code.data() && at < code.data() + code.size();
    return isHere ? frame.chunk->lineInfo[std::size_t(at - code.data())] : 0;
}

const Instruction* Machine::FindHandler(const StackSlot& exception) {
    while (handlers.size() > frame.firstHandler) {
        const TryHandler handler = handlers.back();
        handlers.pop_back();
        if (handler.exception && !TypeOf(exception).Is(*handler.exception)) continue;
        StackSlot* const stack = frame.registers + frame.chunk->localCount;
        for (StackSlot& slot : std::span(stack, std::size_t(frame.chunk->maxStack))) slot = {};
        *stack = exception;
        return &frame.chunk->linked[std::size_t(handler.position)];
    }
    return nullptr;
}

// An error that no script can catch is thrown on as it came.
const Instruction* Machine::Recover(const std::exception_ptr& failure) {
    StackSlot exception;
    for (;;) {
        if (handlers.size() > frame.firstHandler) {
            if (exception.IsNull()) exception = ExceptionFrom(failure);
            if (const Instruction* handler = FindHandler(exception)) return handler;
        }
        if (Budget::depth == outermost) break;
        for (StackSlot& slot : std::span(frame.registers, frame.Size())) slot = {};
        Leave();
    }
    if (exception.IsNull()) std::rethrow_exception(failure);
    const std::exception_ptr carrier = CarrierOf(exception);
    NoteLine(carrier, LineOf(failure));
    std::rethrow_exception(carrier);
}

// The steps keep no registers, also not the one by which the address sanitizer would find this frame.
[[clang::no_sanitize("address")]] StackSlot Interpret(const Chunk& chunk, StackSlot* registers) {
    Machine machine{{&chunk, registers, nullptr, Machine::handlers.size()}};
    const Instruction* at = chunk.linked.data();
    Budget::fuel -= chunk.length;
    for (;;) {
        std::exception_ptr failure;
        try {
            if (Budget::fuel < 0) Budget::CheckBudget();
            at->run(at, machine.frame.registers, machine);
            return std::move(machine.result);
        } catch (...) {
            failure = std::current_exception();
            if (!LineOf(failure)) NoteLine(failure, machine.Line());
        }
        at = machine.Recover(failure);
    }
}

}  // namespace game::scripting
