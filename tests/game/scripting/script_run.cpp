#include "tests/game/scripting/script_run.h"

#include "engine/types/type.h"

namespace game::Tests {
namespace {

struct Log {
    static void Describe(engine::Type<Log>& t) {
        t.Name("Testing.Log");
        t.Method("Add", +[](engine::Value value) { text += (value.IsNone() ? "null" : value.Text().substr(0, 200)) + " "; });
    }
    static inline std::string text;
};

}  // namespace

ScriptCompileOptions OpenOptions() {
    ScriptCompileOptions options;
    options.defaultUsings = {"System.Collections", "System.Collections.Generic", "System.Text", "Engine", "Testing"};
    options.cacheKey = "-";
    return options;
}

ScriptCompileOptions GuardedOptions() {
    ScriptCompileOptions options = OpenOptions();
    options.policy = ScriptApiPolicy::SafeBase();
    options.policy->allowedNamespaces = {"Testing"};
    options.limits = {
        .maxInstructions = 2'000'000, .maxAllocationElements = 100'000, .maxTotalAllocationElements = 1'000'000};
    return options;
}

std::string TakeLog() { return std::exchange(Log::text, ""); }

std::string Run(std::string_view source, const ScriptCompileOptions& options, const ScriptHost& host) {
    TakeLog();
    const CompiledScript script = ScriptCompiler::TryCompile(source, options);
    if (!script.IsValid()) return "compile: " + script.Diagnostics().front().message;
    std::string outcome;
    try {
        outcome = script.Evaluate(host).Text();
    } catch (const engine::Error& error) {
        outcome = error.TypeName() + ": " + error.what();
    }
    std::string all = TakeLog() + outcome;
    if (all.ends_with(' ')) all.pop_back();
    return all;
}

}  // namespace game::Tests
