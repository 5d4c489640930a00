#include "game/qa/runs/test_run.h"

#include "engine/scene/scene_object.h"
#include "game/framework/qa/goals.h"
#include "game/framework/qa/snagwire.h"
#include "tests/engine/core/logged.h"
#include "tests/game/qa/remote_test.h"

using namespace engine;

namespace game {
namespace {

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
    After("/run-test?pauseAt=Race", tour);
    EXPECT_EQ(Stuck(), "pause: paused before line 5");
    EXPECT_EQ(After("/run-test", tour).GetString("error"), "busy");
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
    After("/run-test?fromLine=6", tour);
    EXPECT_EQ(Played(), "2,4,6,8") << "steps keep their names";
    EXPECT_EQ(Ask("GET", "/run-test/status?id=" + id).AsMap()->GetString("runId"), id) << "the one before is still known";
}

TEST_F(TestRunTest, IsHealedByWhoeverAnswers) {
    const Logged expected;
    After("/run-test", "object disable \"name=Crate\"\nwait 0");
    EXPECT_TRUE(Stuck().starts_with("element: 'Name(\"Crate\")' was not found within 10s")) << Stuck();
    SceneObject& crate = SceneObject::Create("Crate");
    const Json::Map answer = After("/run-test/resolve?directive=retry", "wait 0\nnonsense");
    ASSERT_TRUE(answer["snippet"].AsMap());
    EXPECT_FALSE(answer["snippet"].AsMap()->GetBool("ok", true)) << "what was to help is played first";
    EXPECT_EQ(Stuck(), "passed");
    EXPECT_FALSE(crate.ActiveSelf());
    EXPECT_EQ(Status().GetInt("heals"), 1);

    After("/run-test", "pause \"Is it red?\"\nwait 0");
    EXPECT_EQ(Stuck(), "pause: Is it red?");
    After("/run-test/resolve?directive=abort");
    EXPECT_EQ(Stuck(), "failed") << "nobody is asked twice";
}

TEST_F(TestRunTest, WaitsForValuesOfTheProgram) {
    const Logged expected;
    After("/run-test", "expect value Time.frame\nexpect value Time.scale 1 for=0\nexpect value Time.scale 3 for=0.2");
    EXPECT_TRUE(Stuck().starts_with("exception: Time.scale is 1")) << Stuck();
}

TEST_F(TestRunTest, WaitsForGoals) {
    const Logged expected;
    Ask("POST", "/run-test", "await goal \"A crate falls\" 5\nawait goal \"A crate sings\" 1 optional\nawait goal Never 1");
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
    Ask("POST", "/run-test", "share name Anna\nhear code\nshare answer \"${code}!\"\nbarrier ready\nwait 0");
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

}  // namespace
}  // namespace game
