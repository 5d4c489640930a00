#pragma once

#include "engine/core/path.h"
#include "game/scripting/behaviours/script_behaviour.h"
#include "game/scripting/embedding/compiler.h"

namespace game {

using ScriptLog = std::function<void(std::string_view level, const std::string& message)>;  // "info" or "error"

// Keeps one behaviour loaded from a text that may change. A text that does not load leaves the last good one running.
// What fails while it loads, starts or is destroyed is logged; what fails in Update and Send is thrown.
class ScriptBehaviourHost {
public:
    using Reader = std::function<std::string()>;                    // empty: there is no script
    using Configure = std::function<void(const ScriptBehaviour&)>;  // called before each Start

    // These load the script at once.
    static ScriptBehaviourHost FromFile(const engine::Path&, ScriptCompileOptions, ScriptLog);
    static ScriptBehaviourHost FromReader(Reader, std::string label, ScriptCompileOptions, ScriptLog,
                                          std::string classlessFields = {}, Configure = {});

    bool Reload();
    bool HasChanged() const { return read_() != lastText_; }
    bool ReloadIfChanged() { return HasChanged() && Reload(); }
    void Unload();

    void Tick(float dt) { ReloadIfChanged(), Update(dt); }
    void Update(float dt) const;
    engine::Value Send(std::string_view method, const ScriptArguments& = {}) const;
    bool Loaded() const { return behaviour.has_value(); }

    std::string path;
    std::optional<ScriptBehaviour> behaviour;

private:
    ScriptBehaviourHost() = default;
    void Report(std::string_view level, const std::string& message) const;
    template <class F> void Guarded(std::string_view afterPath, std::string_view afterMessage, F call) const;

    Reader read_;
    ScriptCompileOptions options_;
    ScriptLog log_;
    std::string classlessFields_, lastText_;
    Configure configure_;
};

}  // namespace game
