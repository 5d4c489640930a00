// Goals of the testers' service that no code passes: now and then a value of the program tells whether somebody has got there.
#include "engine/core/error.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "game/framework/qa/goals.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/remote/static_path.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

void Look(const GoalHudItem& goal) {
    try {
        const Json now = StaticValue(goal.value);
        if (const double done = now.AsNumber().value_or(0); !goal.steps.empty()) {
            for (std::size_t i = 0; i < goal.steps.size(); i++)
                if (double(i) < done)
                    Snagwire::Goal(goal.id, goal.text, goal.instructions)
                        .Priority(goal.priority)
                        .Item(goal.steps[i], goal.steps)
                        .IsTrue(true, "");
            return;
        }
        Snagwire::Goal(goal.id, goal.text, goal.instructions)
            .Priority(goal.priority)
            .Is(now, goal.expected, goal.value + " is " + now.Serialize());
    } catch (const ArgumentError& mistake) {
        Snagwire::Goal(goal.id, goal.text, goal.instructions).Priority(goal.priority).IsTrue(false, mistake.what());
        static std::string told;  // logged once, and not every ten seconds
        if (std::exchange(told, goal.value) != goal.value)
            Log::Warning("[Snagwire.Goal] Evaluator threw for " + goal.id + ": " + mistake.what());
    }
}

Task<> Watch() {
    constexpr double kUsually = 10, kInTests = 2;  // seconds
    for (;; co_await RealSeconds(TestRun::Active() ? kInTests : kUsually))
        for (const GoalHudItem& goal : std::vector(GoalReporter::GetServerGoals()))
            if (!goal.value.empty()) Look(goal);
}

const StartupHook hook{Startup::AfterFirstScene, [] {
                           if (!RoleState::IsTester()) return;
                           static Task<>& watching = *new Task<>(Watch());
                           Lifecycle::Unloading.Add([] { watching.Stop(); }).Forget();
                       }};

}  // namespace
}  // namespace game
