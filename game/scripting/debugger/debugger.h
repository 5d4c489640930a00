#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/scripting/embedding/script_task.h"

// Works for scripts that were compiled with debugHooks.
namespace game {

// A method that is running. Only valid during a call of the hook, and while the method waits for the hook's task.
class ScriptDebugFrame {
public:
    std::string methodName, typeName;  // the type is empty outside classes
    int line = 0, column = 0;
    bool canPause = false;  // only async methods can wait for the debugger

    virtual const ScriptDebugFrame* Parent() const = 0;
    virtual bool IsAsync() const = 0;
    virtual bool IsActive() const = 0;
    virtual engine::Value This() const = 0;
    virtual std::vector<std::pair<std::string, engine::Value>> GetLocals() const = 0;
    std::string ToString() const;  // Race.Tick line 12

protected:
    ~ScriptDebugFrame() = default;
};

enum class ScriptFaultAction {
    Throw,  // the exception goes on, and is not shown again
    Retry,
    Skip,
    Defer,  // the script goes on, but the exception can be shown again in a calling method
};

// What a hook throws, or its task fails with, becomes the exception of the statement.
class IScriptDebugHook {
public:
    virtual ~IScriptDebugHook() = default;

    // Called before a statement runs. A task that is not completed pauses the method, if it can pause.
    virtual std::optional<ScriptTask> OnStatement(const ScriptDebugFrame&) = 0;
    // A statement has thrown an exception that no catch of the script will take. The task's result is a ScriptFaultAction as
    // an int; none: Throw.
    virtual std::optional<ScriptTask> OnFault(const ScriptDebugFrame&, const std::exception_ptr&) = 0;
};

struct DebugHookAdapter;

// As long as this exists, the hook is called for scripts that start on this thread. Destroy it on the same thread, the
// newest first.
class [[nodiscard]] DebugAttachment {
public:
    explicit DebugAttachment(IScriptDebugHook&);
    DebugAttachment(const DebugAttachment&) = delete;
    ~DebugAttachment();

private:
    std::shared_ptr<DebugHookAdapter> before_;
    std::shared_ptr<scripting::ScriptValue> frameBefore_;
};

struct ScriptDebugger {
    static DebugAttachment Attach(IScriptDebugHook& hook) { return DebugAttachment(hook); }
};

}  // namespace game
