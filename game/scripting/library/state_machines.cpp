#include "game/scripting/library/library.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/tasks.h"

// Tasks, and what generated code calls by name.
namespace game::scripting {
namespace {

using Status = TaskCell::Status;

constexpr auto kCompleted = [](Call c) {
    const auto task = Make<TaskCell>();
    task->TryComplete(Status::Done, c.Count() ? c[0] : StackSlot());
    return task;
};

LibraryMembers OfTask() {
    return {
        {"static Task CompletedTask", kCompleted},
        {"static Task FromResult(object result)", kCompleted},
        {"bool IsCompleted", [](Call c) { return c.This<TaskCell>().IsCompleted(); }},
        {"bool IsFaulted", [](Call c) { return c.This<TaskCell>().state == Status::Faulted; }},
        {"object Result", [](Call c) { return c.This<TaskCell>().Result(); }},
    };
}

TaskCell& BuilderOf(Call c) {
    TaskCell& task = c.Argument<TaskCell>(0);
    if (task.isOfHost) c.RefuseArgument(0);
    return task;
}

void Push(Call c, AsyncRuntime::HandlerRecord record) { AsyncRuntime::HandlersOf(c[0]).push_back(std::move(record)); }

LibraryMembers OfAsyncBuilder() {
    return {
        {"static object CreateBuilder()", [](Call c) { return Make<TaskCell>(); }},
        {"static object CreateVoidBuilder()",
         [](Call c) {
             const auto task = Make<TaskCell>();
             task->isAwaitedByNobody = true;
             return task;
         }},
        {"static object Start(ScriptObject sm)", [](Call c) { return AsyncRuntime::Start(c[0]); }},
        {"static object GetAwaiter(object awaitable)", [](Call c) { return AsyncRuntime::GetAwaiter(c[0]); }},
        {"static bool IsCompleted(object awaiter)", [](Call c) { return AsyncRuntime::IsCompleted(c[0]); }},
        {"static object GetResult(object awaiter)", [](Call c) { return AsyncRuntime::GetResult(c[0]); }},
        {"static void AwaitOnCompleted(object awaiter, ScriptObject sm)",
         [](Call c) { AsyncRuntime::AwaitOnCompleted(c[0], c[1]); }},
        {"static void SetResult(object builder, object value)",
         [](Call c) {
             if (!c[0].IsNull() && !BuilderOf(c).TryComplete(Status::Done, c[1]))
                 Raise("InvalidOperationException", "The task has been completed before.");
         }},
        {"static void SetException(object builder, Exception exception)",
         [](Call c) {
             if (!c[0].IsNull() && !c[1].IsNull()) BuilderOf(c).TryComplete(Status::Faulted, c[1]);
         }},
        {"static void PushHandler(ScriptObject sm, int handlerPc, string typeName, string variableName, int exitPc)",
         [](Call c) { Push(c, {c.Int(1), c[2], c[3]}); }},
        {"static void PushFinally(ScriptObject sm, int finallyPc)",
         [](Call c) { Push(c, {.handlerPc = c.Int(1), .isFinally = true}); }},
        {"static void PopHandler(ScriptObject sm)",
         [](Call c) {
             if (auto& records = AsyncRuntime::HandlersOf(c[0]); !records.empty()) records.pop_back();
         }},
        {"static bool TryDispatchException(ScriptObject sm, Exception exception)",
         [](Call c) { return AsyncRuntime::TryDispatchException(c[0], c[1]); }},
    };
}

LibraryMembers OfIterator() {
    return {
        {"IEnumerator GetEnumerator()", [](Call c) { return c.This<ScriptIterator>().GetEnumerator(); }},
        {"bool MoveNext()", [](Call c) { return c.This<ScriptIterator>().MoveNext(); }},
        {"object Current", [](Call c) { return c.This<ScriptIterator>().Current(); }},
        {"void Reset()", [](Call c) { Raise("NotSupportedException", "Specified method is not supported."); }},
        {"void Dispose()", [](Call c) {}},
    };
}

}  // namespace

void AddStateMachines(LibraryTypes& types) {
    const std::string runtime = "VYRGames.Scripting.VirtualMachine.";
    constexpr TypeKind kClass = TypeKind::Class;
    const auto create = [](Call c) { return c[0].IsNull() ? StackSlot() : Make<ScriptIterator>(c[0]); };
    types.push_back({"System.Threading.Tasks.Task", kClass, "", OfTask()});
    types.push_back({runtime + "ScriptObject", kClass});
    types.push_back({runtime + "LambdaValue", kClass});
    types.push_back({runtime + "ScriptAsyncBuilder", kClass, "", OfAsyncBuilder()});
    types.push_back({runtime + "ScriptIterator", kClass, "IEnumerable<object>, IEnumerator<object>", OfIterator()});
    types.push_back({runtime + "ScriptIteratorFactory", kClass, "", {{"static object Create(ScriptObject sm)", create}}});
}

}  // namespace game::scripting
