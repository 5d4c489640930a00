#include "game/scripting/embedding/script_task.h"

#include "engine/core/error.h"
#include "engine/types/shared.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/operators.h"
#include "game/scripting/vm/tasks.h"

namespace game {

using namespace scripting;

ScriptTask::ScriptTask() {
    const ScriptLock lock;
    const auto task = Make<TaskCell>();
    task->isOfHost = true;
    task_ = std::make_shared<ScriptValue>(task);
}

std::optional<ScriptTask> ScriptTask::From(const engine::Value& value) {
    auto held = engine::SharedOf<ScriptValue>(value);
    if (!held || !held->slot.As<TaskCell>()) return {};
    return ScriptTask(std::move(held));
}

engine::Value ScriptTask::AsValue() const { return engine::ValueOf(task_); }

bool ScriptTask::IsCompleted() const {
    const ScriptLock lock;
    return task_->slot.As<TaskCell>()->IsCompleted();
}

engine::Value ScriptTask::Result() const {
    const ScriptLock lock;
    return ToValue(task_->slot.As<TaskCell>()->Result());
}

void ScriptTask::SetResult(const engine::Value& result) const {
    const ScriptLock lock;
    if (!task_->slot.As<TaskCell>()->TryComplete(TaskCell::Status::Done, FromValue(result)))
        throw engine::InvalidOperation("The task has been completed before.");
}

void ScriptTask::SetException(const std::exception_ptr& failure) const {
    const ScriptLock lock;
    task_->slot.As<TaskCell>()->TryComplete(TaskCell::Status::Faulted, ExceptionFrom(failure));
}

std::optional<ScriptEnumerator> ScriptEnumerator::From(const engine::Value& value) {
    const ScriptLock lock;
    StackSlot source = FromValue(value);
    if (TypeOf(source).Named("MoveNext").empty()) {
        if (TypeOf(source).Named("GetEnumerator").empty()) return {};
        InlineCache once;
        source = CallInstance(source, "GetEnumerator", {}, once);
    }
    return ScriptEnumerator(std::make_shared<ScriptValue>(std::move(source)));
}

bool ScriptEnumerator::MoveNext() const {
    const ScriptLock lock;
    InlineCache once;
    return ExpectBool(CallInstance(StackSlot(walk_->slot), "MoveNext", {}, once));
}

engine::Value ScriptEnumerator::Current() const {
    const ScriptLock lock;
    InlineCache once;
    return ToValue(LoadMember(walk_->slot, "Current", once));
}

}  // namespace game
