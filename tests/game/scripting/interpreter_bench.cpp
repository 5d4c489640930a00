#include <benchmark/benchmark.h>

#include "game/scripting/embedding/compiler.h"

using namespace game;

namespace {

ScriptCompileOptions Sandboxed() {
    ScriptCompileOptions options;
    options.defaultUsings = {"System.Collections.Generic", "Engine"};
    options.policy = ScriptApiPolicy::SafeBase();
    options.limits = {.wallClockBudgetMs = 10'000};
    options.cacheKey = "-";
    return options;
}

std::string LoopOf(const std::string& body) {
    return "class A { int n; public int Add(int x) => n += x; public void Update(float dt) { n++; } } "
           "var a = new A(); var v = Vec3.zero; var d = new Dictionary<int, int>(); double sum = 0; "
           "for (int i = 0; i < 1000; i++) { " +
           body + " }";
}

// Runs a loop a thousand times, so the result in microseconds equals nanoseconds for each round.
void ScriptLoop(benchmark::State& state, const char* body) {
    const CompiledScript script = ScriptCompiler::Compile(LoopOf(body), Sandboxed());
    for (auto _ : state) script.Evaluate();
}
BENCHMARK_CAPTURE(ScriptLoop, Arithmetic, "sum += i * 2 % 7;")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ScriptLoop, Method, "a.Add(i);")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ScriptLoop, Library, "sum += Math.Sqrt(i);")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ScriptLoop, Vectors, "v += Vec3.up * 0.5f;")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ScriptLoop, Dictionary, "d[i & 63] = i;")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ScriptLoop, Objects, "a = new A();")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ScriptLoop, Texts, "var s = $\"lap {i}\";")->Unit(benchmark::kMicrosecond);

void ScriptEntryFromTheHost(benchmark::State& state) {
    const ScriptInstance instance = ScriptCompiler::Compile(LoopOf(""), Sandboxed()).CreateInstance("A");
    const ScriptMethodRef update = *instance.FindMethod("Update", 1);
    for (auto _ : state) instance.Call(update, {0.016f});
}
BENCHMARK(ScriptEntryFromTheHost);

void ScriptCompileThousandLines(benchmark::State& state) {
    std::string source = "class Mode { int score; Vec3 at;\n";
    for (int i = 0; i < 1000; i++)
        source += "void F" + std::to_string(i) + "(int n) { if (n > score) at += Vec3.up * Math.Abs(n); else score++; }\n";
    const ScriptCompileOptions options = Sandboxed();
    for (auto _ : state) ScriptCompiler::Compile(source + "}", options);
}
BENCHMARK(ScriptCompileThousandLines)->Unit(benchmark::kMillisecond);

}  // namespace
