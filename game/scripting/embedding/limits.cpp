#include "game/scripting/embedding/limits.h"

#include "engine/core/error.h"

namespace game {

ScriptHost& ScriptHost::Default() {
    static ScriptHost* const host = new ScriptHost;
    return *host;
}

void ScriptHost::RegisterFastPath(const engine::Member& method, Invoker invoker) {
    if (!invoker) throw engine::NullArgument("invoker");
    fastPaths_[&method] = std::move(invoker);
}

const ScriptHost::Invoker* ScriptHost::TryGetFastPath(const engine::Member& method) const {
    const auto found = fastPaths_.find(&method);
    return found == fastPaths_.end() ? nullptr : &found->second;
}

}  // namespace game
