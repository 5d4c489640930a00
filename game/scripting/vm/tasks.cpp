#include "game/scripting/vm/tasks.h"

#include <algorithm>

#include "engine/types/callback.h"
#include "game/scripting/debugger/frame_tracker.h"
#include "game/scripting/embedding/script_task.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/operators.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

using Status = TaskCell::Status;

struct HandlerList final : CellOf<CellKind::Handlers> {
    HandlerList() : CellOf(*Builtin().object) {}

    HeapVector<AsyncRuntime::HandlerRecord> records;
};

ScriptObject& ObjectOf(const StackSlot& machine) {
    if (auto* object = machine.As<ScriptObject>()) return *object;
    Raise("ArgumentException", fmt::format("A value of type {} is no state machine.", TypeNameOf(machine)));
}

void SetStateField(ScriptObject& machine, std::string_view name, StackSlot value) {
    StackSlot* const field = machine.Find(name);
    if (!field) Fail("State machine missing field '{}'", name);
    *field = std::move(value);
}

// Runs a state machine up to its next wait, or its end. An exception that it doesn't catch fails its task.
void RunSegment(const StackSlot& machine) {
    ScriptObject& object = ObjectOf(machine);
    const VM::Entry entry(object.classOf->owner);
    std::exception_ptr failure;
    try {
        const DebugFrameTracker::Resumed frame(object);
        VM::RunScriptMethod(*object.classOf->FindMethod("MoveNext", 0), machine);
        return;
    } catch (...) {
        failure = std::current_exception();
    }
    const StackSlot* const builder = object.Find("__builder");
    if (const StackSlot held = builder ? *builder : StackSlot(); held.As<TaskCell>() && !held.As<TaskCell>()->isOfHost)
        held.As<TaskCell>()->TryComplete(Status::Faulted, ExceptionFrom(failure));
}

// Runs them one after the other: in a long chain of methods that await each other, nested calls would use up the stack.
void ResumeAll(HeapVector<StackSlot> machines) {
    static auto& queue = *new std::deque<StackSlot>;
    static bool resuming = false;
    if (machines.empty()) return;
    std::ranges::move(machines, std::back_inserter(queue));
    if (std::exchange(resuming, true)) return;
    struct Done {
        ~Done() { queue.clear(), resuming = false; }
    } const done;
    const VM::Entry entry(ObjectOf(queue.front()).classOf->owner);
    for (; !queue.empty(); queue.pop_front()) RunSegment(queue.front());
}

// Lets a state machine go on when an awaiter of the host is done.
class AwaitContinuation final : public engine::CallbackTarget {
public:
    explicit AwaitContinuation(const StackSlot& machine) : machine_(machine) {}

    engine::Value Call(std::span<engine::Value>) override {
        const ScriptLock lock;
        ResumeAll({machine_.slot});
        return {};
    }
    const void* Key() const override { return this; }

private:
    ScriptValue machine_;
};

StackSlot CallByName(const StackSlot& receiver, std::string_view name, Arguments arguments = {}) {
    InlineCache once;
    return CallInstance(receiver, name, arguments, once);
}
bool Has(const StackSlot& value, std::string_view member) { return !TypeOf(value).Named(member).empty(); }

StackSlot AwaitCoroutine(const StackSlot& enumerator) {
    if (!ScriptAsyncBuilder::coroutinePump)
        Fail(
            "Cannot await IEnumerator/IEnumerable: no coroutine pump registered. Host must set "
            "ScriptAsyncBuilder.CoroutinePump (a task of the frame loop etc.).");
    const ScriptTask task;
    try {
        ScriptAsyncBuilder::coroutinePump(*ScriptEnumerator::From(ToValue(enumerator)), [task] {
            if (!task.IsCompleted()) task.SetResult();
        });
    } catch (...) {
        task.SetException(std::current_exception());
    }
    return FromValue(task.AsValue());
}

bool MatchesTypeName(const StackSlot& exception, std::string_view name) {
    for (const HostType* type = &TypeOf(exception); type; type = type->Base())
        if (type->shortName == name) return true;
    return false;
}

const HostType& TaskType() {
    static const HostType& type = *FindLibraryType("Task");
    return type;
}

}  // namespace

TaskCell::TaskCell() : CellOf(TaskType()) {}

StackSlot TaskCell::Result() const {
    if (state == Status::Running) Raise("InvalidOperationException", "The task has not completed: await it.");
    if (state == Status::Faulted) Throw(outcome);
    return outcome;
}

bool TaskCell::TryComplete(Status state, StackSlot outcome) {
    if (IsCompleted()) return false;
    this->state = state;
    this->outcome = std::move(outcome);
    if (state == Status::Faulted && isAwaitedByNobody && ScriptAsyncBuilder::unobserved)
        ScriptAsyncBuilder::unobserved(CarrierOf(this->outcome));
    ResumeAll(std::exchange(waiting, {}));
    return true;
}

StackSlot AsyncRuntime::Start(const StackSlot& machine) {
    ScriptObject& object = ObjectOf(machine);
    if (!object.classOf->FindMethod("MoveNext", 0)) Fail("State machine '{}' missing MoveNext()", object.classOf->name);
    RunSegment(machine);
    const StackSlot* const builder = object.Find("__builder");
    if (!builder) Fail("State machine '{}' missing __builder field", object.classOf->name);
    return builder->As<TaskCell>() ? *builder : StackSlot();
}

StackSlot AsyncRuntime::GetAwaiter(const StackSlot& awaitable) {
    if (awaitable.IsNull()) Fail("Cannot await null");
    if (awaitable.As<TaskCell>()) return awaitable;
    if (Has(awaitable, "MoveNext") || Has(awaitable, "GetEnumerator")) return AwaitCoroutine(awaitable);
    if (!Has(awaitable, "GetAwaiter")) Fail("Type '{}' is not awaitable (no GetAwaiter method)", TypeNameOf(awaitable));
    return CallByName(awaitable, "GetAwaiter");
}

bool AsyncRuntime::IsCompleted(const StackSlot& awaiter) {
    if (awaiter.IsNull()) return true;
    if (const auto* task = awaiter.As<TaskCell>()) return task->IsCompleted();
    if (!Has(awaiter, "IsCompleted")) Fail("Awaiter '{}' missing IsCompleted property", TypeNameOf(awaiter));
    InlineCache once;
    return ExpectBool(LoadMember(awaiter, "IsCompleted", once));
}

StackSlot AsyncRuntime::GetResult(const StackSlot& awaiter) {
    if (awaiter.IsNull()) return {};
    if (const auto* task = awaiter.As<TaskCell>()) return task->Result();
    if (!Has(awaiter, "GetResult")) Fail("Awaiter '{}' missing GetResult method", TypeNameOf(awaiter));
    return CallByName(awaiter, "GetResult");
}

void AsyncRuntime::AwaitOnCompleted(const StackSlot& awaiter, const StackSlot& machine) {
    if (awaiter.IsNull()) Fail("Cannot attach continuation to null awaiter");
    const ScriptType& type = *ObjectOf(machine).classOf;
    if (!type.FindMethod("MoveNext", 0)) Fail("State machine type '{}' missing MoveNext()", type.name);
    if (auto* task = awaiter.As<TaskCell>())
        return task->IsCompleted() ? ResumeAll({machine}) : task->waiting.push_back(machine);

    const std::string_view name = Has(awaiter, "UnsafeOnCompleted") ? "UnsafeOnCompleted" : "OnCompleted";
    if (!Has(awaiter, name)) Fail("Awaiter '{}' missing OnCompleted(Action)", TypeNameOf(awaiter));
    StackSlot resume = DelegateFrom(
        engine::ValueOf(engine::RecordOf<std::function<void()>>(), std::make_shared<AwaitContinuation>(machine)));
    CallByName(awaiter, name, {&resume, 1});
}

HeapVector<AsyncRuntime::HandlerRecord>& AsyncRuntime::HandlersOf(const StackSlot& machine) {
    StackSlot* const field = ObjectOf(machine).Find("__handlers");
    if (!field) Fail("State machine '{}' missing __handlers field", ObjectOf(machine).classOf->name);
    if (!field->As<HandlerList>()) *field = Make<HandlerList>();
    return field->As<HandlerList>()->records;
}

bool AsyncRuntime::TryDispatchException(const StackSlot& machine, const StackSlot& exception) {
    HeapVector<HandlerRecord>& records = HandlersOf(machine);
    const auto taken = std::find_if(records.rbegin(), records.rend(), [&](const HandlerRecord& record) {
        Budget::Work(16);
        const std::string name = Utf8Of(record.exceptionTypeName);
        return name.empty() || MatchesTypeName(exception, name);
    });
    if (taken == records.rend()) return false;
    const HandlerRecord record = *taken;
    records.erase(taken.base() - 1, records.end());

    SetStateField(ObjectOf(machine), "__pc", StackSlot::FromI32(record.handlerPc));
    const std::string variable = record.isFinally ? "__pendingEx" : Utf8Of(record.exceptionVarName);
    if (!variable.empty()) SetStateField(ObjectOf(machine), variable, exception);
    return true;
}

ScriptIterator::ScriptIterator(StackSlot machine)
    : CellOf(*FindLibraryType("ScriptIterator")), machine(std::move(machine)) {}

StackSlot ScriptIterator::GetEnumerator() {
    if (!std::exchange(enumerated_, true)) return StackSlot(this);
    const ScriptObject& original = ObjectOf(machine);
    Budget::Work(original.fields.size());
    const auto copy = Make<ScriptObject>(*original.classOf);
    copy->fields = original.fields;
    if (StackSlot* position = copy->Find("__pc")) *position = StackSlot::FromI32(0);
    if (StackSlot* current = copy->Find("__current")) *current = {};
    return Make<ScriptIterator>(copy);
}

// Past its end the generated code would begin again.
bool ScriptIterator::MoveNext() {
    const ScriptMethod* const step = ObjectOf(machine).classOf->FindMethodRecursive("MoveNext", 0);
    if (!step) Fail("Iterator state machine has no MoveNext()");
    // Set first, so that it also holds if the step throws or calls MoveNext itself
    if (std::exchange(finished_, true)) return false;
    const StackSlot more = VM::RunScriptMethod(*step, machine);
    finished_ = more.tag != ValueTag::Bool || !more.i64;
    return !finished_;
}

StackSlot ScriptIterator::Current() const {
    const StackSlot* const current = ObjectOf(machine).Find("__current");
    return current ? *current : StackSlot();
}

}  // namespace game::scripting
