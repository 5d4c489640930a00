#pragma once

#include "game/scripting/vm/program.h"

// Support for the state machines into which async methods and iterators are rewritten. Scripts can call it by name, too,
// with any argument. So nothing here relies on a class having the members of a generated one.
namespace game::scripting {

// A task also serves as its own builder and awaiter.
struct TaskCell final : CellOf<CellKind::Task> {
    enum class Status { Running, Done, Faulted };

    TaskCell();
    void Trace(Tracer& visit) override {
        visit(outcome);
        for (StackSlot& machine : waiting) visit(machine);
    }

    bool IsCompleted() const { return state != Status::Running; }
    StackSlot Result() const;  // throws what it failed with. Never waits: that would stop the game
    // Completes the task. Whoever waits for it goes on, and all share one budget. False: it was completed before.
    bool TryComplete(Status, StackSlot outcome);

    Status state = Status::Running;
    StackSlot outcome;  // the result, or the exception
    HeapVector<StackSlot> waiting;
    bool isOfHost = false;           // true: the task belongs to the host, so no script may complete it
    bool isAwaitedByNobody = false;  // true for an 'async void' method
};

struct AsyncRuntime {
    static StackSlot Start(const StackSlot& machine);
    static StackSlot GetAwaiter(const StackSlot& awaitable);
    static bool IsCompleted(const StackSlot& awaiter);
    static StackSlot GetResult(const StackSlot& awaiter);
    static void AwaitOnCompleted(const StackSlot& awaiter, const StackSlot& machine);

    struct HandlerRecord {
        int handlerPc;
        StackSlot exceptionTypeName{}, exceptionVarName{};  // texts. Empty or null: any exception, and no variable
        bool isFinally = false;
    };
    // Handlers of all open try blocks, innermost last
    static HeapVector<HandlerRecord>& HandlersOf(const StackSlot& machine);
    static bool TryDispatchException(const StackSlot& machine, const StackSlot& exception);
};

struct ScriptIterator final : CellOf<CellKind::Iterator> {
    explicit ScriptIterator(StackSlot machine);
    void Trace(Tracer& visit) override { visit(machine); }

    StackSlot GetEnumerator();  // itself the first time, then a copy that starts anew
    bool MoveNext();
    StackSlot Current() const;

    StackSlot machine;

private:
    bool enumerated_ = false, finished_ = false;
};

}  // namespace game::scripting
