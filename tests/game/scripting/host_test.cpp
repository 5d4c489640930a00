#include <gtest/gtest.h>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "game/scripting/host/calc.h"
#include "game/scripting/host/field_carry.h"
#include "game/scripting/host/hud_model.h"
#include "game/scripting/host/script_entry.h"
#include "game/scripting/host/storage.h"
#include "game/scripting/scene/engine_scripting.h"
#include "tests/engine_test.h"
#include "tests/game/scripting/probe.h"
#include "tests/game/scripting/script_run.h"

namespace game::Tests {
namespace {

struct ScriptHosting : engine::EngineTest, IModClock {
    ScriptHosting() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {
        TakeLog();
        loader.compileOptions.limits->callbacks = &ModSessionCallbacks::Instance();
    }
    ~ScriptHosting() override {
        if (session) session->End();
        Probe::DestroyAll();
    }
    double Time() const override { return now; }
    double UnscaledTime() const override { return now; }

    void Begin(double frameBudgetMs = 0) {
        session = ModSession::Begin(*this, reporter, {.limits = {.frameBudgetMs = frameBudgetMs}, .maxDeferredCalls = 2});
    }
    ScriptBehaviour Load(const std::string& source) { return loader.TryLoad(source, "a.script").value().behaviour; }
    ModScriptPtr Add(const std::string& id, const std::string& source, bool isMode = false) {
        return session->Add(id, id + ".script", Load(source), isMode);
    }
    void Update(float dt = 0.01f) {
        session->Update(dt, [] { return true; });
    }

    double now = 0;
    std::string shown, kinds;
    ModReporter reporter{[this](const ModProblem& problem) { shown = problem.Text(), kinds += problem.kind + " "; }};
    ModScriptLoader loader{GuardedOptions(), EngineScriptValues::PropertyTypes()};
    std::shared_ptr<ModSession> session;
};

TEST_F(ScriptHosting, TheModeGoesFirstAndTicksComeOnceAFrame) {
    Begin();
    Add("mod", "void Update() { Log.Add(\"mod\"); } void OnRoundStart() { Log.Add(\"no\"); }");
    Add("mode",
        "void Update(float dt) { Log.Add(\"mode\"); } void OnTick() { Log.Add(\"tick\"); } void OnRoundStart(int n) { "
        "Log.Add(n); }",
        true);
    EXPECT_THROW(Add("second", "", true), engine::InvalidOperation);
    Update(0.35f), Update(0.04f), Update(0.02f);
    session->Call("OnRoundStart", {1});
    EXPECT_EQ(TakeLog(), "mode mod tick mode mod mode mod tick 1 ");
}

TEST_F(ScriptHosting, StartComesFirstAndOnDestroyLast) {
    Begin();
    Add("mode",
        "void OnTruckSpawned() { Log.Add(\"spawned\"); } void OnDestroy() { Log.Add(\"gone\"); } void FixedUpdate() { "
        "Log.Add(\"step\"); } void Start() { Log.Add(\"start\"); } void LateUpdate() { Log.Add(\"late\"); }",
        true);
    session->FixedUpdate();
    session->Call("OnTruckSpawned");
    for (int frame = 0; frame < 2; frame++) session->FixedUpdate(), Update(), session->LateUpdate();
    session->End();
    EXPECT_EQ(TakeLog(), "start spawned step late step late gone ");
}

TEST_F(ScriptHosting, ErrorsAndLimitsStopOnlyTheirScript) {
    Begin();
    const ModScriptPtr failing = Add("bad", "void Update() { Probe.Fail(); }"),
                       endless = Add("spin", "void Spin() { while (true) {} }");
    Add("good", "int n; void Update() { n++; } void Spin() { Log.Add(n); }");
    for (int i = 0; i < 20; i++) Update(), now += 1;
    EXPECT_FALSE(failing->disabled);
    for (int i = 0; i < 5; i++) Update();
    EXPECT_EQ(shown, "bad.script: stopped after 10 errors in 5 seconds; the other scripts keep running");
    session->Call("Spin");
    EXPECT_TRUE(endless->stoppedByLimit);
    EXPECT_EQ(kinds, " script-stopped  script-limit-stopped ");
    EXPECT_EQ(TakeLog(), "25 ");
}

TEST_F(ScriptHosting, WhatExceedsTheFrameBudgetWaitsInOrder) {
    Begin(1);  // the clock doesn't advance by itself, so only the number of instructions can end the script
    Add("slow", "void Update() { for (int i = 0; i < 50000; i++) {} Log.Add(\"slow\"); }");
    Add("other",
        "void Update() { Log.Add(\"other\"); } void OnHit(int n) { Log.Add(n); } void OnModeEnd() { Log.Add(\"end\"); }");
    Update(), Update();
    for (int n : {1, 2, 3}) session->Call("OnHit", {n});
    EXPECT_EQ(TakeLog(), "slow other slow ");
    EXPECT_EQ(kinds, "frame-budget frame-budget-backlog ");
    session->Call("OnModeEnd");
    Update();
    EXPECT_EQ(TakeLog(), "1 2 end other slow ");
}

TEST_F(ScriptHosting, CallsOfTheGameCountInTheEnd) {
    engine::Loop::SetDeterministic(false);
    loader.compileOptions.limits->trustedHostTypes = {&engine::RecordOf<Probe>()};
    Begin(8);
    const ModScriptPtr endless = Add("endless", "void Spin() { while (true) Probe.Sleep(20); }");
    Update();
    session->Call("Spin");
    EXPECT_TRUE(endless->stoppedByLimit);
}

// While time is stepped, each call of the game counts as 10 µs.
TEST_F(ScriptHosting, WhoeverHoldsTheGameUpIsStoppedHoweverItIsCalled) {
    loader.compileOptions.limits->trustedHostTypes = {&engine::RecordOf<Probe>()};
    const std::string busy = "int done;\nvoid Busy() {\n for (int i = 0; i < 30000; i++) Probe.Sleep(0);\n done++;\n}\n";
    std::string first;
    for (int i = 0; i < 20; i++) first += fmt::format("void M{}() {{ Busy(); }}", i);
    ModScriptPtr hog;
    const std::tuple<const char*, std::string, std::function<void()>> ways[] = {
        {"each frame", "void Update() { Busy(); }", [&] { Update(); }},
        {"in steps of the physics", "void FixedUpdate() { Busy(); }",
         [&] {
             Update();
             for (int step = 0; step < 5; step++) session->FixedUpdate();
         }},
        {"each method once", first,
         [&] {
             for (int i = 0; i < 20; i++) session->CallOn(hog, "M" + std::to_string(i));
         }},
        {"texts", "",
         [&] {
             session->Run(hog, [&] {
                 for (int i = 0; i < 20; i++) hog->behaviour.instance.Call("Busy");
             });
         }},
        {"before a round", "void OnHit() { Busy(); }",
         [&] {
             for (int i = 0; i < 20; i++) session->Call("OnHit");
             session->Call("OnRoundStart");
         }},
    };
    for (const auto& [way, source, play] : ways) {
        Begin(8);
        const ModScriptPtr honest =
            Add("honest", "int n; void Update() { for (int i = 0; i < 500; i++) Probe.Sleep(0); n++; }", true);
        hog = Add("hog", busy + source);
        Update();
        for (int frame = 0; frame < 20 && !hog->disabled; frame++) now += 0.4, play();
        EXPECT_TRUE(hog->stoppedByLimit) << way;
        EXPECT_LT(std::stoi(hog->behaviour.instance.Get("done").Text()), 9)
            << way << ": most of five seconds, at 0.3 s each";
        EXPECT_EQ(hog->stopReason ? hog->stopReason->path : "", "hog.script(3)") << way;
        EXPECT_FALSE(honest->disabled) << way;
        now += 10;
    }
}

TEST_F(ScriptHosting, ItsLogLinesAreCutAndCounted) {
    Begin();
    std::size_t lines = 0, longest = 0;
    const auto listening = engine::Log::Listen(engine::ListenOn::AnyThread, [&](const engine::LogEntry& entry) {
        lines++, longest = std::max(longest, entry.message.size());
    });
    for (int i = 0; i < 1000; i++) WriteToLog("[Script] ", engine::Value(std::string(100'000, 'x')), &engine::Log::Info);
    EXPECT_EQ(lines, 50u);
    EXPECT_LT(longest, 1100u);
}

TEST_F(ScriptHosting, TimersBelongToTheirScriptAndFireByDueTime) {
    Begin();
    const char* const source = "void A() { Log.Add(\"a\"); } void B() { Log.Add(\"b\"); }";
    const ModScriptPtr one = Add("one", source), two = Add("two", source);
    session->After(1, "A");
    session->Run(one, [&] { session->After(2, "A"), session->Every(0.02f, "B"); });
    EXPECT_EQ(shown, "one.script: Match.Every: the interval is at least 0.1 seconds");
    session->Run(two, [&] {
        for (int i = 0; i < 70; i++) session->After(1, "A");
        session->Cancel("A");
    });
    for (double time : {5.0, 5.05, 5.2}) now = time, session->RunTimers();
    EXPECT_EQ(TakeLog(), "b a b ");
    EXPECT_EQ(kinds, "timer-caller every-interval timer-count ");

    int allowed = 0;
    for (int i = 0; i < 12; i++) allowed += session->AllowSpawn() + 100 * session->AllowBanner(i % 2);
    EXPECT_EQ(allowed, 210);
    now += 1;
    EXPECT_TRUE(session->AllowSpawn() && session->AllowBanner(0));
}

TEST_F(ScriptHosting, CallbacksEndWithTheirScript) {
    Begin();
    Probe* const probe = new Probe;
    const ModScriptPtr script = Add("a",
                                    "void Use(Probe p) { p.Pinged += n => n > 0 ? Log.Add(6 / n) : Probe.Fail(); p.Keep(n "
                                    "=> { Log.Add(n); return n; }); }");
    session->Call("Use", {probe});
    probe->pinged.Raise(2), probe->pinged.Raise(0), probe->kept(4);
    EXPECT_TRUE(shown.starts_with("a.script(1): ")) << shown;
    session->Remove(script);
    probe->pinged.Raise(1), probe->kept(1);
    EXPECT_EQ(TakeLog(), "3 4 ");
}

TEST_F(ScriptHosting, ErrorsNameTheLineOnWhichTheyBegan) {
    const Case cases[] = {
        {"void F() {\n int[] a = new int[1];\n a[2] = 1;\n}", "a.script(3): Index was outside the bounds of the array."},
        {"int G(int n) {\n return n > 0 ? G(n - 1) : int.Parse(\"x\");\n}\nvoid F() {\n G(3);\n}", "a.script(2): "},
        {"void F() {\n try { throw new Exception(\"a\"); }\n catch (Exception e) { Log.Add(1); }\n string s = null;\n"
         " Log.Add(s.Length);\n}",
         "a.script(5): "},
        {"void F() {\n try { int.Parse(\"x\"); }\n finally { Log.Add(1); }\n}", "a.script(2): "},
        {"void F() {\n int n = 0;\n while (n >= 0)\n  n = 1;\n}", "a.script(3): "},
    };
    for (const auto& [source, expected] : cases) {
        Begin();
        const ModScriptPtr script = Add("a", source);
        session->Call("F");
        EXPECT_TRUE(script->lastError.starts_with(expected)) << source << "\n" << script->lastError;
    }
}

TEST_F(ScriptHosting, SettingsAreReadFromPublicFields) {
    const Case cases[] = {
        {"public int maxLapCount = 3; // 1..10 Laps per race", "2|max Lap Count|3|1..10|Laps per race"},
        {"public float AIRivals = -(2); // -5 .. 5.5", "3|AI Rivals|-2|-5..5.5|"},
        {"public string lap_time = \"a//\\\"b\"; // 10..1", "5|lap time|a//\"b||10..1"},
        {"public bool on = true; int hidden; public static double x;", "4|on|1||"},
        {"public Colour a = new Colour(1, 0.5,\n 0), b;", "6|a|#FF8000FF||6|b|#00000000||"},
        {"public Colour c = Color.yellow;", "6|c|#FFEB04FF||"},
        {"public SceneObject ballPrefab, Prefabs = null; public List<SceneObject> all;",
         "1|ball Prefab|||0|Prefabs|||7|all|||"},
        {"\npublic int n = 3.5;", "a.script(2): the default of 'n' must be a literal value"},
        {"public int n = 5000000000;", "a.script(1): the default of 'n' must be a literal value"},
        {"public int n; // 10..1", "a.script(1): the range of 'n' must be min..max with min <= max"},
        {"public double d;",
         "a.script(1): public field 'd' must be int, float, bool, string, Colour, SceneObject or SceneObject[]"},
        {"\n\nvoid F() { nothing; }", "a.script(3): Undefined identifier 'nothing'"},
        {"int n = int.Parse(\"x\");", "a.script: the script could not be started"},
    };
    for (const auto& [source, expected] : cases) {
        const auto loaded = loader.TryLoad(source, "a.script");
        std::string text = loaded ? "" : loaded.error();
        for (const ScriptPropertyInfo& each : loaded ? loaded->properties : ScriptProperties())
            text +=
                std::to_string(int(each.kind)) + "|" + each.label + "|" + each.byDefault + "|" +
                (each.ranged ? ScriptPropertyReader::Format(each.min) + ".." + ScriptPropertyReader::Format(each.max) : "") +
                "|" + each.help;
        EXPECT_EQ(text, expected) << source;
    }
}

TEST_F(ScriptHosting, AStoredTextThatDoesNotFitGivesTheDefault) {
    using enum ScriptPropertyKind;
    const std::tuple<ScriptPropertyKind, const char*, bool> cases[] = {
        {Int, " +5 ", true},        {Int, "5.5", false},       {Int, "99999999999", false},   {Float, "-1e3", true},
        {Float, "1,000", false},    {Color, "RED", true},      {Color, "#f80", true},         {Color, "gray", false},
        {Color, "FF0000", false},   {Text, "", false},         {ObjectList, "[\"a\"]", true}, {ObjectList, "[\"\"]", false},
        {ObjectList, "[1]", false}, {ObjectList, "{}", false},
    };
    for (const auto& [kind, stored, fits] : cases)
        EXPECT_EQ((ScriptPropertyInfo{kind, "f", "", "default"}.ValueOrDefault({{"f", stored}})), fits ? stored : "default");
}

TEST_F(ScriptHosting, AnEntrySaysWhatItLacks) {
    const ScriptEntryContext context{loader, [](const std::string& stored) { return stored != "gone"; }};
    ScriptEntry entry;
    entry.path = "soccer.script";
    entry.source = "public SceneObject Goal, Ball; public SceneObject[] Posts;";
    EXPECT_EQ(entry.RunProblem(context), "soccer.script: Missing: Goal, Ball");
    entry.values = {{"Goal", "1"}, {"Ball", "2"}, {"Posts", ScriptPropertyInfo::FormatList({"3", "gone"})}};
    EXPECT_EQ(entry.Problem(context), "Missing: Posts");
    entry.source = "void F() { nothing; }";
    EXPECT_EQ(entry.RunProblem(context), "soccer.script(1): Undefined identifier 'nothing'");
}

TEST_F(ScriptHosting, OnlyPlainFieldsThatAreDeclaredAlikeSurviveAnEdit) {
    const std::string before =
        "int kept = 1  + 1, changed = 1; Vec3 at; string s = \"a  b\"; List<int> list = new List<int>(); public int "
        "setting; "
        "void Go() { kept = changed = setting = 9; at = Vec3.up; s = \"x\"; list.Add(1); }";
    const std::string after =
        "int changed = 2, kept = 1 + 1; Vec3 at; string s = \"a b\"; List<int> list = new List<int>(); public int setting; "
        "string All() => $\"{kept} {changed} {at.y} {s} {list.Count} {setting}\";";
    const ScriptBehaviour old = Load(before), fresh = Load(after);
    old.Send("Go");
    EXPECT_EQ(ModFieldCarry::Capture(old, before).ApplyTo(fresh, after), 2);
    EXPECT_EQ(fresh.Send("All").Text(), "9 2 1 a b 0 0");
}

TEST_F(ScriptHosting, StorageKeepsItsLimitsAndOutlastsDamageAndFailure) {
    int warnings = 0;
    const auto files = std::make_shared<FileScriptStorageBackend>(folder_ / "s", [&](const std::string&) { warnings++; });
    ScriptStorage storage(files, {.maxKeys = 2, .maxKeyLength = 2, .maxValueBytes = 9},
                          [&](std::string kind, auto...) { kinds += kind + " "; });
    engine::Files::Replace(folder_ / "s", engine::AsBytes("a file where the folder should be"));
    storage.Set("../a", "zé", "\"\n\u2028");
    storage.SetFloat("../a", "f", 2.5);
    storage.Set("../a", "k", ""), storage.Set("../a", "f", "0123456789"), storage.Set("../a", "key", ""),
        storage.Set({}, "k", "");
    EXPECT_EQ(kinds, "storage-keys storage-value storage-key storage-caller ");
    warnings = 0;
    storage.Flush(), storage.Flush();
    EXPECT_EQ(warnings, 1);
    std::filesystem::remove(folder_ / "s");
    storage.Flush();
    EXPECT_EQ(engine::AsText(engine::Files::Read(files->PathOf("../a")).value()), R"({"zé":"\"\n\u2028","f":"2.5"})");
    EXPECT_EQ(ScriptStorage(files).GetFloat("../a", "f"), 2.5);
    EXPECT_EQ(FileScriptStorageBackend::FileName(""), "h811c9dc5.json");

    engine::Files::Replace(files->PathOf("b"), engine::AsBytes("{\"a\":"));
    EXPECT_FALSE(storage.Has("b", "a"));
    EXPECT_TRUE(std::filesystem::exists(folder_ / "s/b.json.damaged"));
    storage.multiplayer = true;
    EXPECT_EQ(storage.Get("../a", "f"), "");
}

TEST_F(ScriptHosting, TheNextPlayKnowsWhatTheDiskHasNotTakenYet) {
    std::vector<std::function<void()>> later;
    const auto files = std::make_shared<FileScriptStorageBackend>(
        folder_, nullptr, [&](auto&, std::function<void()> write) { later.push_back(std::move(write)); });
    ScriptStorage play(files);
    play.Set("race", "record", "12");
    play.Flush();
    EXPECT_EQ(ScriptStorage(files).Get("race", "record"), "12");
    ASSERT_EQ(later.size(), 1u);
    later[0]();
    EXPECT_EQ(ScriptStorage(std::make_shared<FileScriptStorageBackend>(folder_)).Get("race", "record"), "12");
}

struct HudLog : IScriptHudView {
    using String = const std::string&;
    void AddItem(String, HudItemKind, String anchor) override { seen += "@" + anchor + " "; }
    void DrawText(String, String text, String) override { seen += text + " "; }
    void DrawBar(String, float value, String) override { seen += engine::Value(value).Text() + " "; }
    void TintItem(String, engine::Colour) override {}
    void RemoveItem(String id) override { seen += "-" + id + " "; }
    void ShowBanner(String text) override { seen += text + "! "; }
    void HideBanner() override { seen += "hide "; }
    void ShowScoreboard(bool) override {}
    void RefreshScoreboard() override { seen += "scores "; }
    std::string seen;
};

TEST_F(ScriptHosting, TheHudIsRationedAndRedrawnInItsOwnTime) {
    Begin();
    HudLog view;
    ScriptHudModel hud(view, *this, {.perScript = 2, .total = 4, .modShare = 3, .textLength = 3});
    hud.Text("a", "first", "top", ""), hud.Text("a", "2nd", "top", ""), hud.Text("a", "3rd", "center", "");
    hud.Bar("a", 1, "", "top"), hud.Bar("b", 2, "", "nowhere"), hud.Bar("b", 2, "", "top");
    hud.Banner("Go", 0.2f), hud.Scoreboard(true);
    for (double time : {0.05, 0.15, 0.25}) now = time, hud.Tick();
    hud.Clear();
    EXPECT_EQ(view.seen, "@top fir @center @top 1 Go! scores 3rd hide -a -b hide ");

    for (const std::string id : {"mod1", "mod2", "mode"})
        session->Run(Add(id, "", id == "mode"), [&] {
            for (const char* item : {"x", "y", "z"}) hud.Text(id + item, "", "top", "");
        });
    EXPECT_EQ(hud.Count(), 4);
    EXPECT_EQ(kinds, "hud-text hud-anchor hud-count hud-mods hud-total ");
}

TEST(ScriptCalculations, TimesAndRanges) {
    EXPECT_EQ(
        ScriptCalc::FormatTime(-5) + " " + ScriptCalc::FormatTime(3659.99f) + " " + ScriptCalc::FormatTimePrecise(75.456f),
        "0:00 60:59 1:15.45");
    EXPECT_EQ(ScriptCalc::Remap(2.5, 0, 10, 1, 0), 0.75);
    EXPECT_EQ(ScriptCalc::Remap(20, 0, 10, 100, 200), 200);
    EXPECT_EQ(ScriptCalc::Shuffle(std::vector{1, 2, 3}, [](int) { return 0; }), (std::vector{2, 3, 1}));
}

}  // namespace
}  // namespace game::Tests
