#include <gtest/gtest.h>

#include <thread>

#include "engine/types/type.h"
#include "game/scripting/behaviours/behaviour_manager.h"
#include "game/scripting/debugger/debugger.h"
#include "tests/engine_test.h"
#include "tests/game/scripting/probe.h"
#include "tests/game/scripting/script_run.h"

namespace game::Tests {
namespace {

using engine::Value;

struct ScriptEmbedding : engine::EngineTest {
    ScriptEmbedding() { TakeLog(); }
    ~ScriptEmbedding() override {
        Probe::DestroyAll();
        ScriptCompiler::ClearCache();
        ScriptAsyncBuilder::coroutinePump = {};
    }
    CompiledScript Compile(std::string_view source) { return ScriptCompiler::Compile(source, options); }

    ScriptCompileOptions options = GuardedOptions();
};

TEST_F(ScriptEmbedding, TheHostDrivesAnInstance) {
    const ScriptInstance race =
        Compile(
            "class Race { public int laps; List<int> times; Vec3 at; public Race(int n) { laps = n; } "
            "int Add(int more) => laps += more; int Count() => times.Count; float Height() => at.y; }")
            .CreateInstance("Race", {3});
    EXPECT_EQ(race.Call("Add", {2}).Text(), "5");
    EXPECT_EQ(race.Get("laps").Text(), "5");
    race.Set("times", std::vector{1, 2, 3});
    race.Set("at", engine::Vec3(0, 4, 0));
    EXPECT_EQ(race.Call("Count").Text() + race.Call("Height").Text(), "34");
    EXPECT_TRUE(race.Call("Add").IsNone());
    EXPECT_TRUE(race.Get("nothing").IsNone());
    EXPECT_THROW(Compile("1 +;"), ScriptCompileException);
}

TEST_F(ScriptEmbedding, WarnsOfCallsThatNothingTakes) {
    const auto warnings = [&](std::string_view source) {
        std::string all;
        for (const ScriptDiagnostic& each : Compile(source).Diagnostics()) all += each.message + "\n";
        return all;
    };
    const std::string told = warnings("var laps = new List<int>(); laps.Insert(4);");
    EXPECT_TRUE(told.contains("No method 'Insert'") && told.contains("with 1 argument(s)")) << told;
    EXPECT_TRUE(told.contains("Available overloads:")) << told;
    for (const char* sound : {"var laps = new List<int>(); laps.Insert(0, 4); laps.Add(1);", "\"a,b\".Split(',');",
                              "string.Format(\"{0} {1} {2}\", 1, 2, 3); \"a\".Substring(0);"})
        EXPECT_EQ(warnings(sound), "") << sound;
}

TEST_F(ScriptEmbedding, TheCacheNeverGivesAScriptWithOtherRights) {
    options.cacheKey.reset();
    const CompiledScript first = Compile("1;");
    EXPECT_TRUE(Compile("1;") == first);
    options.limits->trustedHostTypes = {&engine::RecordOf<Probe>()};
    const CompiledScript trusting = Compile("1;");
    EXPECT_FALSE(trusting == first);
    options.policy.reset();
    EXPECT_FALSE(Compile("1;") == trusting);
}

TEST_F(ScriptEmbedding, GlobalsAndFastPathsComeFromTheHost) {
    options.globalNames = {"laps"};
    ScriptHost host;
    host.globals["laps"] = 4;
    EXPECT_EQ(Tests::Run("Probe.Sum(laps);", options, host), "14");
    host.RegisterFastPath(*engine::RecordOf<Probe>().Find("Sum"),
                          [](const Value&, std::span<Value> given) { return given[1]; });
    EXPECT_EQ(Tests::Run("Probe.Sum(laps);", options, host), "10");
}

TEST_F(ScriptEmbedding, AnAsyncMethodWaitsForTheHost) {
    const ScriptInstance script =
        Compile(
            "class A { async Task<int> Both(object a, object b) { var n = await a; Log.Add(n); "
            "try { await b; } catch (InvalidOperationException e) { Log.Add(e.Message); } return n + 1; } }")
            .CreateInstance("A");
    const ScriptTask a, b, both = *ScriptTask::From(script.Call("Both", {a.AsValue(), b.AsValue()}));
    EXPECT_EQ(TakeLog(), "");
    a.SetResult(6);
    EXPECT_EQ(TakeLog(), "6 ");
    EXPECT_FALSE(both.IsCompleted());
    b.SetException(std::make_exception_ptr(engine::InvalidOperation("late")));
    EXPECT_EQ(TakeLog(), "late ");
    EXPECT_EQ(both.Result().Text(), "7");
}

TEST_F(ScriptEmbedding, WhatGoesOnLaterKeepsItsBudgetAndPolicy) {
    const ScriptInstance script = Compile(
                                      "class A { async Task Spin(object a) { await a; while (true) {} } "
                                      "void Leave(Probe p) { p.Keep(x => Probe.Echo(p).GetInstanceID()); } }")
                                      .CreateInstance("A");
    const ScriptTask go, spin = *ScriptTask::From(script.Call("Spin", {go.AsValue()}));
    go.SetResult();
    EXPECT_TRUE(spin.IsCompleted());
    EXPECT_ANY_THROW(spin.Result());
    Probe* probe = new Probe;
    script.Call("Leave", {probe});
    EXPECT_THROW(probe->kept(1), ScriptRuntimeException);
}

TEST_F(ScriptEmbedding, AnAwaitedIteratorIsSteppedByTheHost) {
    std::optional<ScriptEnumerator> steps;
    std::function<void()> finish;
    ScriptAsyncBuilder::coroutinePump = [&](ScriptEnumerator given, std::function<void()> finished) {
        steps = given, finish = finished;
    };
    Compile(
        "class A { IEnumerator Two() { yield return 1; yield return 2; } async void Go() { await Two(); Log.Add(\"done\"); "
        "} } new A().Go();")
        .Evaluate();
    std::string seen;
    while (steps->MoveNext()) seen += steps->Current().Text();
    EXPECT_EQ(seen + TakeLog(), "12");
    finish();
    EXPECT_EQ(TakeLog(), "done ");
}

TEST_F(ScriptEmbedding, ThreadsTakeTurns) {
    const CompiledScript script = Compile("class C { public static int n; } void More() { C.n++; } int All() => C.n;");
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; i++)
            threads.emplace_back([&] {
                for (int k = 0; k < 500; k++) script.Invoke("More");
            });
    }
    EXPECT_EQ(script.Invoke("All").Text(), "2000");
}

struct Watcher : IScriptDebugHook {
    std::optional<ScriptTask> OnStatement(const ScriptDebugFrame& frame) override {
        seen += frame.ToString();
        for (const auto& [name, value] : frame.GetLocals()) seen += " " + name + "=" + value.Text();
        seen += "; ";
        return frame.line == pauseAt ? std::optional(pause) : std::nullopt;
    }
    std::optional<ScriptTask> OnFault(const ScriptDebugFrame&, const std::exception_ptr&) override {
        const ScriptTask answer;
        answer.SetResult(int(ScriptFaultAction::Skip));
        return answer;
    }
    std::string seen;
    int pauseAt = 0;
    ScriptTask pause;
};

TEST_F(ScriptEmbedding, TheDebuggerSeesPausesAndSkipsStatements) {
    options.debugHooks = true;
    const ScriptInstance race =
        Compile("class Race { async void Go(int n) {\nn++;\nProbe.Fail();\nLog.Add(n); } }").CreateInstance("Race");
    Watcher watcher;
    watcher.pauseAt = 3;
    const DebugAttachment attachment = ScriptDebugger::Attach(watcher);
    race.Call("Go", {1});
    EXPECT_EQ(watcher.seen, "Race.Go line 2 n=1; Race.Go line 3 n=2; ");
    EXPECT_EQ(TakeLog(), "");
    watcher.pause.SetResult();
    EXPECT_EQ(TakeLog(), "2 ");
    Compile("class Test { async void Go(object o) { if (o is int n) Log.Add(n); } }").CreateInstance("Test").Call("Go", {3});
    EXPECT_EQ(TakeLog(), "3 ");
}

TEST_F(ScriptEmbedding, ABrokenEditLeavesTheLastGoodBehaviourRunning) {
    std::string text =
        "void Start() { Log.Add(\"start\"); } void Update(float dt) { Log.Add(dt); } void Destroy() { Log.Add(\"end\"); }";
    int errors = 0;
    auto host =
        ScriptBehaviourHost::FromReader([&] { return text; }, "a.script", options,
                                        [&](std::string_view level, const std::string&) { errors += level == "error"; });
    text = "void Update( {";
    host.Tick(1), host.Tick(2);
    EXPECT_EQ(TakeLog(), "start 1 2 ");
    EXPECT_GT(errors, 0);
    text = "void Update() { Log.Add(\"new\"); }";
    host.Tick(3);
    EXPECT_EQ(TakeLog(), "end new ");
}

struct Scripted : IScriptedObject, IScriptObjectHost {
    Scripted(std::string id, std::string source) : id(id), source(source) {}
    std::string Id() const override { return id; }
    std::string Source() const override { return source; }
    std::map<std::string, Value> Context() const override { return {{"me", id}}; }
    std::vector<ScriptObjectInfo> EnumerateObjects() override { return {}; }
    std::string Attach(const std::string&) override { return ""; }
    std::string id, source;
};

TEST_F(ScriptEmbedding, AFailingObjectNeitherStopsTheOthersNorFloodsTheLog) {
    const auto bad = std::make_shared<Scripted>("bad", "void Update() { Probe.Fail(); }");
    int errors = 0;
    ScriptBehaviourManager manager(options, *bad, "string me;",
                                   [&](std::string_view level, const std::string&) { errors += level == "error"; });
    manager.Register(bad);
    manager.Register(std::make_shared<Scripted>("good", "void Update() { Log.Add(me); } void OnHit(int n) { Log.Add(n); }"));
    manager.Tick(1), manager.Tick(1);
    manager.Raise("OnHit", {7});
    EXPECT_EQ(TakeLog(), "good good 7 ");
    EXPECT_EQ(errors, 1);
}

TEST_F(ScriptEmbedding, TokensInATextReadTheScript) {
    const ScriptInstance hud = Compile("class Hud { int score = 3; string Title() => \"Laps\"; }").CreateInstance("Hud");
    EXPECT_EQ(BindingPath::Format(hud, "{ Title() }: {score}{missing} {{x}}"), "Laps: 3 {x}");
    EXPECT_EQ(BindingPath::SoleToken(" {score} "), "score");
    EXPECT_EQ(BindingPath::SoleToken("{a}{b}"), std::nullopt);
}

}  // namespace
}  // namespace game::Tests
