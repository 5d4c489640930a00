#include "game/scripting/behaviours/behaviour_host.h"

#include <fmt/format.h>

#include <fstream>
#include <sstream>

namespace game {

ScriptBehaviourHost ScriptBehaviourHost::FromFile(const engine::Path& path, ScriptCompileOptions options, ScriptLog log) {
    const auto read = [path] { return (std::ostringstream() << std::ifstream(path, std::ios::binary).rdbuf()).str(); };
    return FromReader(read, path.string(), std::move(options), std::move(log));
}

ScriptBehaviourHost ScriptBehaviourHost::FromReader(Reader read, std::string label, ScriptCompileOptions options,
                                                    ScriptLog log, std::string classlessFields, Configure configure) {
    if (!read) throw engine::NullArgument("read");
    ScriptBehaviourHost host;
    host.path = std::move(label);
    host.read_ = std::move(read);
    host.options_ = std::move(options);
    host.log_ = std::move(log);
    host.classlessFields_ = std::move(classlessFields);
    host.configure_ = std::move(configure);
    host.Reload();
    return host;
}

bool ScriptBehaviourHost::Reload() {
    lastText_ = read_();
    if (lastText_.empty()) return Unload(), false;
    const CompiledScript script =
        ScriptCompiler::TryCompile(ScriptBehaviour::WrapClassless(lastText_, classlessFields_), options_);
    const std::optional<ScriptBehaviour> fresh = ScriptBehaviour::TryLoad(script);
    if (!fresh) {
        const std::vector<ScriptDiagnostic>& said = script.Diagnostics();
        Report("error", said.empty() ? path + ": the script has no methods to run"
                                     : fmt::format("{}({}): {}", path, said[0].location.line, said[0].message));
        return false;
    }

    const bool replaces = Loaded();
    Unload();
    behaviour = fresh;
    if (configure_) Guarded(": configure", "", [&] { configure_(*fresh); });
    Guarded("", " (in Start)", [&] { fresh->Start(); });
    Report("info", (replaces ? "Script reloaded: " : "Script loaded: ") + path);
    return true;
}

void ScriptBehaviourHost::Unload() {
    if (const std::optional<ScriptBehaviour> old = std::exchange(behaviour, std::nullopt))
        Guarded("", " (in Destroy)", [&] { old->Destroy(); });
}

// Works on a copy, since the script may unload the behaviour.
void ScriptBehaviourHost::Update(float dt) const {
    if (behaviour) ScriptBehaviour(*behaviour).Update(dt);
}

engine::Value ScriptBehaviourHost::Send(std::string_view method, const ScriptArguments& arguments) const {
    return behaviour ? ScriptBehaviour(*behaviour).Send(method, arguments) : engine::Value();
}

void ScriptBehaviourHost::Report(std::string_view level, const std::string& message) const {
    if (log_) log_(level, message);
}

template <class F>
void ScriptBehaviourHost::Guarded(std::string_view afterPath, std::string_view afterMessage, F call) const {
    try {
        call();
    } catch (...) {
        Report("error", DescribeFailure(std::current_exception(), path + std::string(afterPath)).append(afterMessage));
    }
}

}  // namespace game
