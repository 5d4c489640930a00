#include <gtest/gtest.h>

#include "engine/core/time.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/heap.h"
#include "tests/engine_test.h"
#include "tests/game/scripting/probe.h"
#include "tests/game/scripting/script_run.h"

namespace game::Tests {
namespace {

using Guard = MethodInvocationGuard;
using scripting::Heap;

struct ScriptSandbox : engine::EngineTest {
    ~ScriptSandbox() override { Probe::DestroyAll(); }

    // The expected text need only be a part of the result.
    void Expect(std::initializer_list<Case> cases) {
        for (const auto& [source, expected] : cases)
            EXPECT_PRED_FORMAT2(testing::IsSubstring, expected, Tests::Run(source, options)) << source;
    }
    ScriptCompileOptions options = GuardedOptions();
};

constexpr const char* kTooLong = "script instruction budget exceeded (2000000 ops)";
constexpr const char* kTooDeep = "script call depth limit exceeded (100)";
constexpr const char* kTooLarge = "script allocation too large";
constexpr const char* kTooMuch = "script allocation budget exceeded";

TEST_F(ScriptSandbox, WhatNeverEndsIsEnded) {
    Expect({
        {"while (true) {}", kTooLong},
        {"again: goto again;", kTooLong},
        {"while (true) try { while (true) {} } catch {}", kTooLong},
        {"try { while (true) {} } finally { while (true) {} }", kTooLong},
        {"while (true) try { throw new Exception(); } catch {}", "budget exceeded"},
        {"IEnumerable<int> All() { while (true) yield return 1; } foreach (var each in All()) {}", kTooLong},
        {"async void Spin() { while (true) {} } Spin(); 1;", kTooLong},
        {"while (true) try { Probe.Apply(x => { while (true) {} }, 1); } catch {}", kTooLong},
        {"var a = new int[90000]; while (true) Array.Sort(a);", kTooLong},
        {"var s = new string('a', 90000); var t = new string('a', 40000) + \"b\"; while (true) s.IndexOf(t);", kTooLong},
        {"int F(int n) => F(n + 1); F(0);", kTooDeep},
        {"void F() { try { F(); } catch { F(); } } F();", kTooLong},
        {"class A { A a = new A(); } new A();", kTooDeep},
        {"class A { public int P => P; } new A().P;", kTooDeep},
        {"int F(int n) => Probe.Apply(x => F(x), n); F(0);", kTooDeep},
        {"var p = new Probe(); p.Pinged += x => p.Ping(x); p.Ping(1);", kTooDeep},
        {"object t = 1; for (int i = 0; i < 20000; i++) t = (t, 1); \"\" + t;", kTooDeep},
        {"object t = 1; for (int i = 0; i < 60; i++) t = (t, t); t.GetHashCode();", kTooLong},
    });
}

TEST_F(ScriptSandbox, WhatAsksForTooMuchMemoryIsRefused) {
    Expect({
        {"new int[2000000000];", kTooLarge},
        {"new List<int>(2000000000);", kTooLarge},
        {"new string('x', 2000000000);", kTooLarge},
        {"\"x\".PadLeft(2000000000);", kTooLarge},
        {"string.Format(\"{0,900000}\", 1);", kTooLarge},
        {"Probe.Reserve(2000000000);", kTooLarge},
        {"var s = \"x\"; while (true) s += s;", kTooLarge},
        {"var s = new string('x', 9000); s.Replace(\"x\", s);", kTooLarge},
        {"var b = new StringBuilder(); while (true) b.Append(\"0123456789\");", kTooLarge},
        {"var l = new List<int> { 1 }; while (true) l.AddRange(l.ToArray());", kTooLarge},
        {"var d = new Dictionary<int, int>(); for (int i = 0; ; i++) d[i] = i;", kTooLarge},
        {"while (true) new int[50000];", kTooMuch},
        {"new int[-1];", "Exception"},
    });
}

TEST_F(ScriptSandbox, MemoryThatIsKeptFromCallToCallHasALimitToo) {
    const std::size_t limit = std::exchange(Heap::limit, Heap::Used() + 20'000'000);
    const CompiledScript script = ScriptCompiler::Compile(
        "class Hoard { List<object> all = new List<object>(); void More() { all.Add(new int[50000]); } "
        "void Litter() { var ring = new object[50000]; ring[0] = ring; } }",
        options);
    const auto repeat = [&](const char* method) {
        const ScriptInstance hoard = script.CreateInstance("Hoard");
        for (int i = 0; i < 200; i++) hoard.Call(method);
    };
    EXPECT_THROW(repeat("More"), ScriptRuntimeException);
    EXPECT_NO_THROW(repeat("Litter"));
    Heap::limit = limit;
}

TEST_F(ScriptSandbox, LongChainsAreFreedWithoutRecursion) {
    options.limits.reset();
    Expect(
        {{"class N { public N next; } N n = null; for (int i = 0; i < 500000; i++) n = new N { next = n }; n = null; "
          "\"freed\";",
          "freed"}});
}

TEST_F(ScriptSandbox, TextThatWouldCompileToTooMuchCodeIsRefused) {
    std::string source = "Log.Add(1);";
    for (int i = 0; i < 30; i++)
        source = "while (true) try { if (true) break; if (true) continue; } finally { " + source + " }";
    EXPECT_TRUE(Tests::Run(source, options).starts_with("compile: "));
}

TEST_F(ScriptSandbox, TheClockRunsExceptInTrustedTypes) {
    engine::Loop::SetDeterministic(false);  // with a simulated clock, only instructions would count
    // In real time, which a busy machine gives to others: without it, trusted calls would have one second.
    const scripting::Budget::Share share(std::chrono::minutes(1));
    options.limits->wallClockBudgetMs = 10;
    options.limits->wallClockCheckInterval = 1;
    const char* const heavy = "for (int i = 0; i < 10; i++) Probe.Calculate(4); \"done\";";
    Expect({{heavy, "script wall-clock budget exceeded (10 ms per callback)"},
            {"for (int i = 0; i < 3; i++) Probe.Sleep(10); \"awake\";", "awake"}});  // others had the processor meanwhile
    options.limits->trustedHostTypes = {&engine::RecordOf<Probe>()};
    Expect({{heavy, "done"}});
}

TEST_F(ScriptSandbox, ThePolicyHoldsWhetherAMemberIsFoundEarlyOrLate) {
    options.policy->members.push_back({.type = "Testing.Probe", .readOnly = {".ctor", "count", "Echo"}});
    options.policy->notes["Testing.Probe.Ping"] = "Use Match.Ping.";
    Expect({
        {"new Probe().count + 5;", "5"},
        {"Probe p = new Probe(); p.Ping(1);", "Use Match.Ping."},
        {"Probe.Echo(new Probe()).Ping(1);", "Blocked: "},
        {"Probe p = new Probe(); p.count = 1;", "compile: No settable field or property"},
        {"Probe.Echo(new Probe()).count = 1;", "Blocked: "},
        {"Probe.Echo(new Probe()).count++;", "Blocked: "},
        {"Probe.Echo(new Probe())[0];", "Blocked: "},
        {"Probe.Echo(new Probe()).Pinged += x => x;", "Blocked: "},
        {"new Probe { count = 1 };", "count"},
        {"Probe.Echo(new Probe()).GetInstanceID();", "Blocked: "},
        {"Probe.Echo(new Probe()).GetType();", "Blocked: "},
        {"Probe.Kill(new Probe());", "compile: "},
        {"new Engine.SceneObject();", "compile: "},
        {"Time.scale = 0;", "compile: "},
    });
    for (const auto& probe : Probe::made) EXPECT_EQ(probe->count, 0);
    EXPECT_EQ(engine::Time::Scale(), 1);
}

TEST_F(ScriptSandbox, ProtectedAndHiddenMembersNeedTrust) {
    const char *secret = "Probe.Echo(new Probe()).Secret();", *hidden = "Probe.Echo(new Probe()).hidden;";
    Expect({{secret, "Blocked: "}, {hidden, "hidden"}});
    const auto admin = Guard::EnterTrustLevel(ScriptTrustLevel::Admin);
    Expect({{secret, "Blocked: "}, {hidden, "7"}});
    const auto system = Guard::EnterTrustLevel(ScriptTrustLevel::System);
    EXPECT_EQ(Tests::Run(secret, options), "1");
}

TEST_F(ScriptSandbox, PredicatesSeeTheArguments) {
    const int registration = Guard::Register([](const auto& method, const auto&, auto arguments) {
        return method.name == "Sum" && arguments[0].Text() == "13" ? std::optional<std::string>("unlucky") : std::nullopt;
    });
    Expect({{"Log.Add(Probe.Sum(1)); Probe.Sum(13);", "11 ScriptRuntimeException: Blocked: unlucky"}});
    Guard::Unregister(registration);
    Expect({{"Probe.Sum(13);", "23"}});
}

struct SafeProbe {
    static void Describe(engine::Type<SafeProbe>& t) {
        t.Name("Elsewhere.SafeProbe");
        t.Method("Ping", +[](Probe* probe, int value) { probe->count = std::min(value, 3); });
    }
};

TEST_F(ScriptSandbox, ARedirectServesAMemberInItsPlace) {
    options.policy->redirects.push_back({.type = "Testing.Probe", .target = "Elsewhere.SafeProbe", .members = {"Ping"}});
    Expect({{"Probe p = new Probe(); p.Ping(9); Log.Add(p.count); Probe.Echo(p).Ping(2); p.count;", "3 2"}});
}

TEST_F(ScriptSandbox, APolicySurvivesItsFile) {
    ScriptApiPolicy& policy = *options.policy;
    policy.redirects.push_back({.type = "A", .target = "B", .members = {"C"}, .inherited = true});
    policy.notes["A"] = "a \"note\"";
    policy.deniedTypes = {"Testing.Probe"};
    const std::string json = policy.ToJson();
    policy = ScriptApiPolicy::FromJson(json);
    EXPECT_EQ(policy.ToJson(), json);
    Expect({{"Math.Abs(-2);", "2"}, {"new Probe();", "compile: "}});
    EXPECT_THROW(ScriptApiPolicy::FromJson("{"), engine::FormatError);
}

// Uses a probe's count as the right of scripts to use it. 0: hidden, 1: only to be looked at, 2: everything.
struct CountingSandbox : IScriptObjectSandbox {
    std::span<const engine::TypeRecord* const> GuardedTypes() const override { return {&type, 1}; }
    int32_t Version() const override { return 0; }
    ScriptObjectAccess AccessOf(const engine::Value& probe) override { return ScriptObjectAccess(probe.To<Probe>()->count); }

    const engine::TypeRecord* type = &engine::RecordOf<Probe>();
};

TEST_F(ScriptSandbox, ObjectsCanBeHiddenOrOnlyShown) {
    Probe *hidden = new Probe, *shown = new Probe, *own = new Probe;
    shown->count = 1, own->count = 2;
    own->other = hidden;
    CountingSandbox sandbox;
    options.limits->objectSandbox = &sandbox;
    options.policy->members.push_back({.type = "Testing.Probe", .pure = {"count"}});
    Expect({
        {"Log.Add(Probe.All().Length); Log.Add(Probe.All()[1].other); Probe.All()[0].count;", "2 null 1"},
        {"Probe.All()[0].count = 2;", "the script may look at this object but not change it"},
        {"Probe.All()[0].Ping(1);", "the script may look at this object but not change it"},
        {"Probe.Kill(Probe.All()[0]);", "the script may look at that object but not hand it on"},
        {"Probe.Echo(Probe.All());", "the script may look at that object but not hand it on"},
        {"var l = new List<Probe> { Probe.All()[0] }; Probe.All()[1].gear = Gear.High; l.Count;", "1"},
    });
    EXPECT_EQ(shown->count, 1);
    EXPECT_EQ(own->gear, Gear::High);
}

TEST_F(ScriptSandbox, AScriptThatATestersOneSetsOffKeepsToItsSandbox) {
    Probe *shown = new Probe, *own = new Probe;
    shown->count = 1, own->count = 2;
    CountingSandbox sandbox;
    options.limits->objectSandbox = &sandbox;
    Expect({{"Probe.All()[1].Pinged += x => { Log.Add(x); Probe.All()[0].count = 9; }; 1;", "1"}});
    const std::string told = Tests::Run("Probe.All()[1].Ping(7);", OpenOptions());
    EXPECT_TRUE(told.contains("may look at this object but not change it")) << told;
    EXPECT_EQ(Tests::Run("Probe.All()[0].count = 3;", OpenOptions()), "3") << "the tester's may still do it";
}

}  // namespace
}  // namespace game::Tests
