#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/event.h"
#include "game/framework/io/json.h"

// Things that a tester should see working. Each goal is declared in the code that it is about, and is listed until a tester
// has reached it. For players, all of this does nothing.
namespace game {

enum class Priority { Normal = 0, Important = 1 };
enum class GoalPlatform {
    Any = 0,
    Editor = 1,
    Windows = 2,
    Mac = 4,
    Linux = 8,
    Android = 16,
    iOS = 32,
    Desktop = Windows | Mac | Linux,
    Mobile = Android | iOS
};

// What it takes to get to a goal. Testers read it; a goal that is reached otherwise counts all the same.
struct GoalNeeds {
    int players = 1;
    bool allPlayers = false;  // true: each of them must reach it
    GoalPlatform platforms = GoalPlatform::Any;
};

//     Snagwire::Goal("A race can be lost", "...", "Stand still").Category("Racing").IsTrue(place > 1, "always first");
class GoalBuilder {
public:
    GoalBuilder(std::string key, std::string text, std::string instructions)
        : key_(std::move(key)), text_(std::move(text)), instructions_(std::move(instructions)) {}

    GoalBuilder& Category(std::string_view group);  // goals in categories that earn money are important
    GoalBuilder& Priority(game::Priority priority) { return priority_ = priority, *this; }
    GoalBuilder& Instructions(std::string text) { return instructions_ = std::move(text), *this; }

    GoalBuilder& Players(int count) { return needs_.players = count < 2 ? 1 : count, *this; }
    GoalBuilder& AllPlayers() { return needs_.allPlayers = true, *this; }
    GoalBuilder& Platforms(GoalPlatform platforms) { return needs_.platforms = platforms, *this; }

    // For a goal that consists of several things, each of which must be true once. This declares one of them. `all` names
    // all of them; without it, the goal only knows those that were declared so far.
    GoalBuilder& Item(std::string item, std::vector<std::string> all = {}) {
        return item_ = std::move(item), items_ = std::move(all), *this;
    }

    // The end of a declaration. `whenMissed` says to people what was there instead.
    void IsTrue(bool actual, std::string_view whenMissed) const { Is(actual, true, whenMissed); }
    void IsFalse(bool actual, std::string_view whenMissed) const { Is(actual, false, whenMissed); }
    void Is(const Json& actual, const Json& expected, std::string_view whenMissed) const;

private:
    std::string key_, text_, instructions_, item_;
    std::vector<std::string> items_;
    game::Priority priority_ = game::Priority::Normal;
    GoalNeeds needs_;
};

struct GoalHudItem {
    std::string id, text, instructions;
    Priority priority = Priority::Normal;
    std::string expectedText = {};
    int currentStep = 0, totalSteps = 0;  // both 0: the goal has no steps
    std::vector<std::string> steps = {};  // as the service or the catalogue names them
    // Names a value of the program that shows whether the goal is reached; empty: game code reports it
    std::string value = {};
    Json expected = {};  // the value that it must have. With steps, the value says how many are done
    GoalNeeds needs = {};
};

struct GoalReportState {
    bool isAssertion = false, lastWasHit = false;
    std::string lastMissReason = {}, lastActualText = {}, expectedText = {};
};

// Main thread only. Goals can be declared on any thread.
namespace GoalReporter {

// The test that is running, if any: its session and seat, and the run of a tour. They are sent with each goal that is
// reached.
struct Session {
    std::string id, seat, run;
};
inline Session session;

inline engine::Event<const std::string& /*id*/, bool /*repeat*/> Reached;
inline engine::Event<const std::string& /*id*/, const std::string& /*text*/> Hit;  // raised with news for testers to read
// also raised with news for testers to read
inline engine::Event<const std::string& /*id*/, const std::string& /*reason*/> Missed;
inline engine::Event<> Progressed;  // another step of a goal is done

std::vector<GoalHudItem> GetPendingGoals();  // the important ones first. What this version has seen once is left out
GoalReportState GetReportState(std::string_view id);
void SetServerGoals(const Json& list);  // goals from the testers' service, which replace the ones before
const std::vector<GoalHudItem>& GetServerGoals();
void RearmForSession();                      // for a new test run: what is met counts for it, the rest is judged anew
void NoteException(std::string_view title);  // any thread. A goal met within 5 seconds after it doesn't count

}  // namespace GoalReporter
}  // namespace game
