// What a test says of itself, and how the games of one test meet: the class ScriptTest.
#include <fmt/format.h>

#include "engine/app/tour_player.h"
#include "engine/types/type.h"
#include "game/qa/runs/awaited.h"
#include "game/qa/runs/stuck.h"
#include "game/qa/runs/test_action.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

using Run = std::shared_ptr<TestRun>;

// Scripts also run while a run waits for help, and then their steps aren't steps of the test.
Run RunThatPlays() {
    Run run = TestRun::Active();
    return run && !run->IsParked() ? run : nullptr;
}

Task<Value> Pause(std::string reason) {
    const Run run = RunThatPlays();
    if (run && !co_await run->Park({"pause", "", reason})) throw TestFailure("Test run stopped at a pause");
    co_return Value();
}

Task<Value> ExpectGoal(std::string id, double seconds, bool isRequired) {
    const Run run = TestRun::For("ExpectGoal", id);
    while (!co_await run->WaitForGoal(id, seconds, isRequired) && isRequired) {
        const std::string reason = fmt::format("goal not confirmed by the server within {:.0f}s", seconds);
        if (!co_await run->Park({"goal", id, reason}))
            throw TestFailure(fmt::format("Goal \"{}\" not reached within {:.0f}s", id, seconds));
    }
    co_return Value();
}

Task<Value> Hear(std::string key, double seconds) {
    const std::string value = co_await TestRun::For("Shared", key)->Hear(key, seconds);
    co_return Value(value);
}

Task<Value> MeetAt(std::string name, double seconds) {
    co_await TestRun::For("Barrier", name)->MeetAt(name, seconds);
    co_return Value();
}

Task<Value> Play(std::string line) {
    if (const std::string problem = ProblemIn(line); !problem.empty()) throw ArgumentError(problem);
    co_return co_await Do({"Play(" + line + ")", {{"action", "step"}, {"line", line}}, SearchIn(line)});
}

struct ScriptTest {
    static void Describe(Type<ScriptTest>& t) {
        t.Name("VYRGames.SnagwireSdk.ScriptTest");
        t.Method(
             "Step",
             +[](std::string name) {
                 if (const Run run = RunThatPlays()) run->BeginStep(std::move(name));
             })
            .Takes({"name"});
        t.Method(
             "Pause", +[](std::string reason) { return Awaited(Pause(std::move(reason))).AsValue(); })
            .Takes({{"reason", ""}});
        t.Method(
             "ExpectGoal",
             +[](std::string id, double seconds, bool isRequired) {
                 return Awaited(ExpectGoal(std::move(id), seconds, isRequired)).AsValue();
             })
            .Takes({"goal", {"timeout", 30.0}, {"required", true}});
        t.Method(
             "Share", +[](std::string key, Value value) { TestRun::For("Share", key)->party.Share(key, value.Text()); })
            .Takes({"key", "value"});
        t.Method(
             "Shared", +[](std::string key, double seconds) { return Awaited(Hear(std::move(key), seconds)).AsValue(); })
            .Takes({"key", {"timeout", 60.0}});
        t.Method(
             "Barrier",
             +[](std::string name, double seconds) { return Awaited(MeetAt(std::move(name), seconds)).AsValue(); })
            .Takes({"name", {"timeout", 120.0}});
        // A step of a tour: they can do more than a player, such as drive a whole race
        t.Method("Play", +[](std::string line) { return Awaited(Play(std::move(line))).AsValue(); }).Takes({"step"});
    }
};

}  // namespace
}  // namespace game
