#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>

#include "engine/types/member.h"

namespace game {

class IScriptObjectSandbox;

// Runs the lambdas that scripts left with the host, when the host calls them from outside any script.
class IScriptCallbackHost {
public:
    virtual ~IScriptCallbackHost() = default;

    virtual std::shared_ptr<void> Capture() = 0;  // what the running script belongs to; may be null
    // Calls it now, later or never
    virtual void Invoke(const std::shared_ptr<void>& context, std::function<void()> call) = 0;
};

// Limits for one call from the host into a script. All calls within it share them.
struct ScriptExecutionLimits {
    int64_t maxInstructions = 50'000'000;  // work inside the library counts too: sorting, searching, copying
    double wallClockBudgetMs = 0;          // 0: none
    int wallClockCheckInterval = 1024;     // instructions between two looks at the clock
    int64_t maxAllocationElements = 0;     // the most elements of one array, list or text; 0: any number
    int64_t maxTotalAllocationElements = 0;
    double frameBudgetMs = 8;  // for all calls of one frame. The host must enforce it

    // Types whose time isn't charged. They may be given any object, and their results aren't filtered.
    std::set<const engine::TypeRecord*> trustedHostTypes{};
    // These must outlive all scripts that were compiled with them, even those in the compile cache.
    IScriptObjectSandbox* objectSandbox = nullptr;
    IScriptCallbackHost* callbacks = nullptr;
};

// Services that the embedding program provides for a script. Set them before scripts run.
class ScriptHost {
public:
    using Invoker = std::function<engine::Value(const engine::Value& target, std::span<engine::Value> arguments)>;

    static ScriptHost& Default();

    void RegisterFastPath(const engine::Member& method, Invoker);  // called in place of the method, after all checks
    const Invoker* TryGetFastPath(const engine::Member& method) const;

    std::map<std::string, engine::Value, std::less<>> globals;  // what the globalNames of the compile options read

private:
    std::map<const engine::Member*, Invoker> fastPaths_;
};

}  // namespace game
