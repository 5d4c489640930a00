#include "game/qa/runs/test_run.h"

#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/qa/goals.h"
#include "game/framework/qa/snagwire.h"
#include "game/qa/automation/script_line.h"
#include "game/qa/runs/script_text.h"
#include "tests/engine/core/logged.h"
#include "tests/game/qa/remote_test.h"

using namespace engine;

namespace game {
namespace {

struct Ball : Object {
    float radius = 2;
    static void Describe(Type<Ball>& t) { t.Name("Test.Ball").Base<Object>().Field("radius", &Ball::radius); }
};
struct Shelf {
    static inline std::vector<int> boxes{3, 4};
    static inline std::map<std::string, int> prices{{"b.c", 5}};
    static Object* Top() {
        static Ball& ball = *new Ball;
        return &ball;
    }
    static Object* Empty() { return nullptr; }
    static void Describe(Type<Shelf>& t) {
        t.Name("Test.Shelf");
        t.Field("boxes", &boxes);
        t.Field("prices", &prices);
        t.Property("top", &Top);
        t.Property("empty", &Empty);
    }
};
struct One {
    static void Describe(Type<One>& t) { t.Name("Test.One.Twice"); }
};
struct Two {
    static void Describe(Type<Two>& t) { t.Name("Test.Two.Twice"); }
};

class TestRunTest : public RemoteTest {
protected:
    Json::Map Status() { return *Ask("GET", "/run-test/status").AsMap(); }
    Json::Map After(std::string target, std::string body = "") {  // waits until the run doesn't change any more
        Json::Map answer = *Ask("POST", std::move(target), std::move(body)).AsMap();
        for (int i = 0; i < 10'000 && Status().GetString("state") == "running"; i++) Frame();
        return answer;
    }
    std::string Stuck() {
        const Json::Map status = Status(), *const stuck = status["stuck"].AsMap();
        return stuck ? stuck->GetString("kind") + ": " + stuck->GetString("reason") : status.GetString("state");
    }
    std::string Local(const char* name) {  // what a variable holds where the script waits
        const Json::Map status = Status(), *const stuck = status["stuck"].AsMap();
        const Json::Map* const locals = stuck ? (*stuck)["locals"].AsMap() : nullptr;
        return locals ? (*locals)[name].Serialize() : "nothing";
    }
    std::string Played() {
        std::string all;
        const Json::Map status = Status();
        for (const Json& line : *status["lines"].AsList())
            all += (all.empty() ? "" : ",") + line.AsMap()->GetString("line", std::to_string(line.AsMap()->GetInt("line")));
        return all;
    }
};

TEST_F(TestRunTest, StopsWhereItIsToldTo) {
    const std::string tour = "// A race\nstep Start\nwait 0\nstep Race\nwait 0\nwait 0\n\nwait 0\n";
    After("/run-test?language=tour&pauseAt=Race", tour);
    EXPECT_EQ(Stuck(), "pause: paused before line 5");
    EXPECT_EQ(After("/run-test?language=tour", tour).GetString("error"), "busy");
    EXPECT_EQ(After("/run-test/resolve?directive=run_to&line=0").GetString("error"), "bad_line");
    After("/run-test/resolve?directive=step");
    EXPECT_EQ(Stuck(), "pause: paused before line 6");
    After("/run-test/resolve?directive=run_to&line=7");
    EXPECT_EQ(Stuck(), "pause: paused before line 8");
    After("/run-test/resolve?directive=continue");
    EXPECT_EQ(Stuck(), "passed");
    EXPECT_EQ(Status().GetInt("heals"), 0) << "a pause was nothing to heal";
    const Json steps = Status()["steps"];
    EXPECT_EQ(steps.AsList()->at(1).AsMap()->GetInt("actions"), 3);

    const std::string id = Status().GetString("runId");
    After("/run-test?language=tour&fromLine=6", tour);
    EXPECT_EQ(Played(), "2,4,6,8") << "steps keep their names";
    EXPECT_EQ(Ask("GET", "/run-test/status?id=" + id).AsMap()->GetString("runId"), id) << "the one before is still known";
}

TEST_F(TestRunTest, IsHealedByWhoeverAnswers) {
    const Logged expected;
    After("/run-test?language=tour", "object disable \"name=Crate\"\nwait 0");
    EXPECT_TRUE(Stuck().starts_with("element: 'Name(\"Crate\")' was not found within 10s")) << Stuck();
    SceneObject& crate = SceneObject::Create("Crate");
    const Json::Map answer = After("/run-test/resolve?directive=retry", "wait 0\nnonsense");
    ASSERT_TRUE(answer["snippet"].AsMap());
    EXPECT_FALSE(answer["snippet"].AsMap()->GetBool("ok", true)) << "what was to help is played first";
    EXPECT_EQ(Stuck(), "passed");
    EXPECT_FALSE(crate.ActiveSelf());
    EXPECT_EQ(Status().GetInt("heals"), 1);

    After("/run-test?language=tour", "pause \"Is it red?\"\nwait 0");
    EXPECT_EQ(Stuck(), "pause: Is it red?");
    After("/run-test/resolve?directive=abort");
    EXPECT_EQ(Stuck(), "failed") << "nobody is asked twice";
}

TEST_F(TestRunTest, WaitsForValuesOfTheProgram) {
    const Logged expected;
    After("/run-test?language=tour",
          "expect value Time.frame\nexpect value Time.scale 1 for=0\nexpect value Time.scale 3 for=0.2");
    EXPECT_TRUE(Stuck().starts_with("exception: Time.scale is 1")) << Stuck();
}

TEST_F(TestRunTest, WaitsForGoals) {
    const Logged expected;
    Ask("POST", "/run-test?language=tour",
        "await goal \"A crate falls\" 5\nawait goal \"A crate sings\" 1 optional\nawait goal Never 1");
    Run(1);
    const Json waiting = Status()["waiting_goal"];
    ASSERT_TRUE(waiting.AsMap());
    EXPECT_EQ(waiting.AsMap()->GetString("id"), "A crate falls");
    Snagwire::Goal("A crate falls", "", "").IsTrue(true, "it hangs");
    Run(3);
    EXPECT_EQ(Stuck(), "goal: goal not confirmed by the server within 1s. There is nothing to press");
    After("/run-test/resolve?directive=goal_reached&goal=Never");
    EXPECT_EQ(Stuck(), "passed");
    std::string states;  // all states of the run, also those of goals that were reached meanwhile
    const Json goals = Status()["goals"];
    for (const Json& goal : *goals.AsList())
        states += goal.AsMap()->GetString("id") + " " + goal.AsMap()->GetString("status") + ", ";
    for (const char* each : {"A crate falls reached", "A crate sings missed", "Never reached"})
        EXPECT_TRUE(states.contains(each)) << states;
}

TEST_F(TestRunTest, HearsWhatOthersShare) {
    Ask("POST", "/run-test?language=tour", "share name Anna\nhear code\nshare answer \"${code}!\"\nbarrier ready\nwait 0");
    Run(0.1);
    EXPECT_EQ(Status()["party"].Serialize(), R"({"share":{"name":"Anna"},"wait":["code"]})");
    const auto tell = [&](std::string answer) { Ask("POST", "/run-test/resolve?directive=party", std::move(answer)); };
    tell(R"({"acked":["name"],"values":{"code":"12 \"34\""}})");
    Run(0.1);
    EXPECT_EQ(Status()["party"].Serialize(), R"({"share":{"answer":"12 \"34\"!"},"wait":[],"barrier":"ready"})");
    tell(R"({"barriers":["elsewhere"]})");
    Run(0.1);
    EXPECT_EQ(Status().GetString("state"), "running");
    tell(R"({"barriers":["ready"]})");
    Run(0.1);
    EXPECT_EQ(Stuck(), "passed");
}

// ---- Tests as scripts

TEST_F(TestRunTest, AScriptCountsChoosesAndShowsItsVariables) {
    const std::string script = R"(using System.Text;
// Three laps
var name = "Anna";
var laps = new List<int>();
for (var i = 0; i < 3; i++) {
    ScriptTest.Step("lap " + i);
    if (i == 1) name += "!";
    laps.Add(i * i);
    await ActionExecutor.Wait(0);
}
return name + " " + laps.Count;
)";
    After("/run-test?pauseAt=lap%201", script);
    EXPECT_EQ(Stuck(), "pause: paused before line 7");
    EXPECT_EQ(Local("i") + Local("name"), "\"1\"\"Anna\"");
    After("/run-test/resolve?directive=run_to&line=9");
    EXPECT_EQ(Stuck() + Local("name"), "pause: paused before line 9\"Anna!\"");
    After("/run-test/resolve?directive=continue");
    EXPECT_EQ(Stuck() + " " + Status().GetString("output"), "passed Anna! 3");
    EXPECT_EQ(Status()["steps"].AsList()->size(), 3u);
    EXPECT_EQ(Status().GetInt("actions"), 3);
    EXPECT_TRUE(Status()["trace"].AsList()->size() > 10u);

    After("/run-test?fromLine=11", script);
    EXPECT_EQ(Status().GetString("output"), "Anna 0") << "variables above that line are still there";
    After("/run-test", "return new int[] { 1, 2 };");
    EXPECT_EQ(Status().GetString("output"), "[1, 2]");
}

TEST_F(TestRunTest, AScriptWaitsWhereItFailsAndGoesOnAsItIsTold) {
    const Logged expected;
    const std::string script = R"(var crates = 0;
crates = (await new Search("name=Crate").IncludeOffScreen().FindAll(0.1)).Length;
if (crates == 0) throw new InvalidOperationException("There is no crate");
return crates;)";
    After("/run-test", script);
    EXPECT_EQ(Stuck(), "exception: There is no crate");
    EXPECT_EQ(Status()["stuck"].AsMap()->GetInt("line"), 3);
    EXPECT_EQ(Local("crates"), "\"0\"");
    EXPECT_EQ(After("/run-test/resolve?directive=retry", "1 + 1")["snippet"].Serialize(), R"({"ok":true,"output":"2"})");
    EXPECT_EQ(Stuck(), "exception: There is no crate") << "again";
    const Json::Map answer = After("/run-test/resolve?directive=continue", "await ActionExecutor.Wait(0); return 6 * 7;");
    EXPECT_EQ(answer["snippet"].Serialize(), R"({"ok":true,"output":"42"})");
    EXPECT_EQ(Stuck() + Status().GetString("output"), "passed0") << "the line was skipped";
    EXPECT_EQ(Status().GetInt("heals"), 2);

    After("/run-test", script);
    After("/run-test/resolve?directive=abort");
    EXPECT_EQ(Stuck(), "failed");
    EXPECT_EQ(Status()["error"].AsMap()->GetString("message"), "There is no crate");
}

TEST_F(TestRunTest, AMissingElementIsAskedForAndCanBeSkipped) {
    const Logged expected;
    const std::string script = "await ActionExecutor.Disable(\"name=Crate\");\nreturn 1;";
    After("/run-test", script);
    EXPECT_TRUE(Stuck().starts_with("element: ")) << Stuck();
    EXPECT_EQ(Status()["stuck"].AsMap()->GetString("search"), "Name(\"Crate\")");
    SceneObject& crate = SceneObject::Create("Crate");
    After("/run-test/resolve?directive=retry");
    EXPECT_EQ(Stuck(), "passed");
    EXPECT_FALSE(crate.ActiveSelf());

    DestroyNow(&crate);
    After("/run-test", script);
    After("/run-test/resolve?directive=continue");
    EXPECT_EQ(Stuck(), "passed");
}

TEST_F(TestRunTest, ActionsGiveBackWhatTheyHaveDone) {
    SceneObject& crate = SceneObject::Create("Crate");
    Body& body = crate.Add<Body>();
    const std::pair<const char*, const char*> cases[] = {
        {R"(var frozen = 0;
using (var held = await ActionExecutor.Freeze("name=Crate")) { frozen = held.Count; }
return frozen;)",
         "1"},
        {R"(using (var held = await new Search("name=Crate").Teleport(new Vec3(1, 2, 3))) { }
var moved = await new Search("name=Crate").IncludeOffScreen().Find();
return moved.sceneObject.transform.position.x;)",
         "0"},
        {R"(using (var gone = await ActionExecutor.Disable("name=Crate")) {
    if (await new Search("name=Crate").IncludeOffScreen().Exists(0.1)) return "still there";
}
return await new Search("name=Crate").IncludeOffScreen().Exists(0.2);)",
         "True"},
        {"return (await ActionExecutor.AutoExploreUntilDeadEnd(7, 0)).StopReason;", "DeadEnd"},
        {"return (await ActionExecutor.Screenshot(\"crate\")).EndsWith(\"crate.png\");", "True"},
        {"return (await ActionExecutor.Execute(\"{\")).Error.StartsWith(\"Invalid JSON: \");", "True"},
        {"return await ActionExecutor.RandomClick(\"type=Button\") == null;", "True"},
        {"await ActionExecutor.Pinch(\"name=Nothing\", 2, 0.1, false, 0.1); return 1;", "1"},
        {R"(var crate = (await new Search("name=Crate").IncludeOffScreen().FindAll(1))[0];
return new Search().Not.Name("crate", false).Matches(crate) && !new Search("not name=CRATE").Matches(crate);)",
         "True"},
    };
    const Logged warnings;
    for (const auto& [script, output] : cases) {
        After("/run-test", script);
        EXPECT_EQ(Stuck() + " " + Status().GetString("output"), std::string("passed ") + output)
            << script << Status()["error"].Serialize() << Status()["stuck"].Serialize();
    }
    EXPECT_FALSE(body.Kinematic());
}

TEST_F(TestRunTest, ScriptsOfTwoGamesMeet) {
    Ask("POST", "/run-test", R"(ScriptTest.Share("name", "Anna");
var code = await ScriptTest.Shared("code");
await ScriptTest.Barrier("ready");
return code + "!";)");
    Run(0.1);
    EXPECT_EQ(Status()["party"].Serialize(), R"({"share":{"name":"Anna"},"wait":["code"]})");
    Ask("POST", "/run-test/resolve?directive=party", R"({"acked":["name"],"values":{"code":"12"}})");
    Run(0.1);
    EXPECT_EQ(Status()["party"].Serialize(), R"({"share":{},"wait":[],"barrier":"ready"})");
    Ask("POST", "/run-test/resolve?directive=party", R"({"barriers":["ready"]})");
    Run(0.1);
    EXPECT_EQ(Status().GetString("output"), "12!");
}

TEST_F(TestRunTest, AScriptThatCannotRunSaysWhere) {
    const std::pair<const char*, const char*> cases[] = {
        {"var a = ;", R"({"line":1,"column":9)"},
        {"wait 2", R"({"message":"This is a tour, not a script: send it with language=tour"})"},
    };
    for (const auto& [script, error] : cases) {
        const Json answer = Ask("POST", "/run-test", script);
        EXPECT_TRUE((*answer.AsMap())["errors"].Serialize().contains(error)) << answer.Serialize();
    }
    const Logged expected;
    After("/run-test", "var a = 1;\nwhile (true) {}\na++;");
    EXPECT_EQ(Stuck(), "failed") << "the game must not stand still";
    EXPECT_EQ(Status()["error"].AsMap()->GetInt("line"), 2);
}

TEST_F(TestRunTest, AWrongWayToAValueFailsAndSaysWhere) {
    SceneObject::Create("Crate");
    const std::pair<const char*, const char*> cases[] = {
        {"Test.Shelf.boxes[1]", ""},
        {"Shelf.boxes[2]", "Index [2] is out of range for list of count 2 in path: Shelf.boxes[2]"},
        {"Shelf.boxes[-1]", "Index [-1] is out of range for list of count 2 in path: Shelf.boxes[-1]"},
        {"Shelf.boxes[x]", "Invalid indexer 'x' in path: Shelf.boxes[x] - must be an integer or quoted string"},
        {"Shelf.boxes[0", "Unmatched '[' in indexer expression in path: Shelf.boxes[0"},
        {"Shelf.prices[\\\"b.c\\\"]", ""},
        {"Shelf.prices['a']", "Key \"a\" not found in dictionary in path: Shelf.prices['a']"},
        {"Shelf.top.radius", ""},  // only the class of what lies there has this member
        {"Shelf.empty.name", "Null reference at 'empty' in path: Shelf.empty.name"},
        {"Shelf.nothing", "Member 'nothing' not found on type 'Shelf' in path: Shelf.nothing"},
        {"Twice.a",
         "Reflect: Could not find type 'Twice' in path: Twice.a. Multiple types found: Test.One.Twice, "
         "Test.Two.Twice. Use full namespace to disambiguate."},
    };
    const Logged expected;
    for (const auto& [path, failure] : cases) {
        After("/run-test", std::string("ActionExecutor.GetValue(\"") + path + "\");");
        EXPECT_EQ(Stuck(), *failure ? std::string("exception: ") + failure : "passed") << path;
        Ask("POST", "/run-test/cancel");
    }
    After("/run-test?language=tour", "expect value Shelf.boxes[2] null");
    EXPECT_EQ(Stuck(), "passed") << "who follows a value may wait for an item";
}

TEST_F(TestRunTest, ATestCanHaveClassesAndSteps) {
    After("/run-test", R"(class Steps {
    int done;
    IEnumerator Two() { yield return null; done++; yield return null; done++; }
    public async Task<object> Run() {
        await Two();
        await Two();
        return done;
    }
}
new Steps().Run();)");
    EXPECT_EQ(Stuck() + " " + Status().GetString("output"), "passed 4") << Status()["error"].Serialize();
}

TEST_F(TestRunTest, LinesThatAreNoTestGiveTheirLastValue) {
    const std::pair<const char*, const char*> cases[] = {
        {"1 + 2", R"({"ok":true,"output":"3"})"},
        {"var a = 20; if (a > 1) { a *= 2; } a + 2;", R"({"ok":true,"output":"42"})"},
        {"await new Search(\"name=Nothing\").Exists(0)", R"({"ok":true,"output":"False"})"},
        {"class A { IEnumerator Two() { yield return null; yield return null; }\n"
         "public async Task<object> Run() { await Two(); return 7; } }\nnew A().Run();",
         R"({"ok":true,"output":"7"})"},
        {"var a = 1;\nthrow new Exception(\"no\");", R"({"ok":false,"errors":[{"line":2,"message":"no"}]})"},
    };
    for (const auto& [lines, answer] : cases) {
        static std::string got;
        got.clear();
        const auto play = [](std::string script) static -> Task<> {
            got = (co_await TryScript(std::move(script))).Serialize();
        };
        const Task<> playing = play(lines);
        for (int i = 0; i < 2000 && !playing.Done(); i++) Frame();
        EXPECT_EQ(got, answer) << lines;
    }
}

TEST_F(TestRunTest, OnlyTestsPressButtons) {
    const Json refused = Ask("POST", "/run", "ActionExecutor.Wait(0)");
    EXPECT_FALSE(refused.AsMap()->GetBool("ok", true));
    const Json byName = Ask("POST", "/run", "VYRGames.SnagwireSdk.ScriptTest.Step(\"a\")");
    EXPECT_FALSE(byName.AsMap()->GetBool("ok", true));
}

TEST(ScriptFromLineTest, KeepsWhatTheRestNeeds) {
    const struct {
        int line;
        const char *script, *left;
    } cases[] = {
        {1, "a();\nb();", "a();\nb();"},
        {3, "using System;\nawait Click();\nb();", "using System;\n\nb();"},
        {3, "var a = f();\nScriptTest.Step(\"x\");\nb();", "var a = f();\nScriptTest.Step(\"x\");\nb();"},
        {4, "a();\nif (x) {\n  b();\n  c();\n}\nd();", "\n\n\n\n\nd();"},
        {3, "a(1,\n  2);\nb();", "\n\nb();"},
        {4, "if (x) {\n} else {\n}\nd();", "\n\n\nd();"},
        {2, "a(\"{ // \");\nb();", "\nb();"},
        {2, "a();\r\nb();\r\n", "\r\nb();\r\n"},
    };
    for (const auto& [line, script, left] : cases) EXPECT_EQ(ScriptFromLine(script, line), left) << script;
}

TEST(ScriptFromLineTest, SaysWhatNobodyWaitsFor) {
    const std::pair<const char*, std::vector<int>> cases[] = {
        {"await ActionExecutor.Click(\"a\");\nActionExecutor.Click(\"b\");", {2}},
        {"if (a) ActionExecutor.Click(\"b\");\nelse ScriptTest.Barrier(\"c\");", {1, 2}},
        {"var throttle = ActionExecutor.HoldKey(\"w\", 5);\nvar b =\n  ActionExecutor.Find(\"b\");", {}},
        {"ScriptTest.Step(\"; ActionExecutor.Click()\");\nActionExecutor.GetValue(\"Time.scale\");", {}},
    };
    for (const auto& [script, lines] : cases) EXPECT_EQ(LinesWithoutAwait(script), lines) << script;
}

TEST(ScriptLineTest, ActionsBecomeLinesOfATest) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"action":"click","text":"Play"})", R"(await ActionExecutor.Click(new Search().Text("Play"));)"},
        {R"({"action":"click","text":"Play","index":2})",
         R"(await ActionExecutor.Click(new Search().Text("Play"), -1f, 2);)"},
        {R"({"action":"click","at":[0.25,0.5]})", "await ActionExecutor.ClickAt(new Vec2(0.25f, 0.5f));"},
        {R"({"action":"hold","near":"a \"b\"","direction":"right"})",
         R"(await ActionExecutor.Hold(new Search().Near("a \"b\"", Direction.Right), 1f);)"},
        {R"({"action":"fastforward","goal":null})", "await ActionExecutor.FastForward(4f, null, true, 120f);"},
        {R"({"action":"swipe","direction":"up"})", R"(// seat.act {"action":"swipe","direction":"up"})"},
        {R"({"action":"exists","text":"Play"})", ""},
    };
    for (const auto& [action, line] : cases) EXPECT_EQ(ScriptLineOf(Json::ParseObject(action)), line);
}

}  // namespace
}  // namespace game
