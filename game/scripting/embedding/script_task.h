#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>

#include "engine/types/value.h"

// Tasks and enumerators, for use on either side. Copies stand for the same task or enumerator. Any thread may use them.
namespace game {

namespace scripting {
class ScriptValue;
}

// What an async method of a script returns, and what the host hands a script to await.
class ScriptTask {
public:
    ScriptTask();                                                 // a task that the host completes
    static std::optional<ScriptTask> From(const engine::Value&);  // empty: the value is no task
    engine::Value AsValue() const;

    bool IsCompleted() const;
    engine::Value Result() const;  // throws what it failed with, or that it still runs

    // Scripts that wait for the task go on within this call.
    void SetResult(const engine::Value& = {}) const;     // throws if it was completed before
    void SetException(const std::exception_ptr&) const;  // does nothing if it was completed before

private:
    explicit ScriptTask(std::shared_ptr<scripting::ScriptValue> task) : task_(std::move(task)) {}

    std::shared_ptr<scripting::ScriptValue> task_;
};

// Steps through what an iterator method returns, or through a collection of a script.
class ScriptEnumerator {
public:
    static std::optional<ScriptEnumerator> From(const engine::Value&);  // empty: it is neither

    bool MoveNext() const;  // runs script code, and throws what that throws
    engine::Value Current() const;

private:
    explicit ScriptEnumerator(std::shared_ptr<scripting::ScriptValue> walk) : walk_(std::move(walk)) {}

    std::shared_ptr<scripting::ScriptValue> walk_;
};

struct ScriptAsyncBuilder {
    // For scripts that await an iterator: this function must run it step by step over the next frames, and then call
    // `finished`.
    static inline std::function<void(ScriptEnumerator, std::function<void()> finished)> coroutinePump;
    // Gets the exception of an 'async void' method, since nobody awaits that. Called from within the call that resumed the
    // method.
    static inline std::function<void(std::exception_ptr)> unobserved;
};

}  // namespace game
