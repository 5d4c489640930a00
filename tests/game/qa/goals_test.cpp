#include "game/framework/qa/goals.h"

#include "game/framework/qa/snagwire.h"
#include "tests/engine/core/logged.h"
#include "tests/game/qa/remote_test.h"

using namespace engine;

namespace game {
namespace {

class GoalsTest : public RemoteTest {
protected:
    static void Declare(const char* item, bool done) {
        Snagwire::Goal("All doors open", "All doors open", "")
            .Item(item, {"barn", "gate", "hatch"})
            .IsTrue(done, "it is stuck");
    }
    static std::string Card() {  // the card with the testers' open tasks
        for (const GoalHudItem& goal : GoalReporter::GetPendingGoals())
            if (goal.id == "All doors open") return std::to_string(goal.currentStep) + "/" + std::to_string(goal.totalSteps);
        return "done";
    }
};

TEST_F(GoalsTest, TestersReadWhatAGoalTakes) {
    Snagwire::Goal("Two trucks meet").Players(2).AllPlayers().Platforms(GoalPlatform::Desktop).IsTrue(false, "alone");
    Snagwire::Goal("One truck drives").Players(-3).IsTrue(false, "it stands");
    std::string needs;
    const Json answer = Ask("GET", "/goals");
    for (const Json& goal : *(*answer.AsMap())["pending"].AsList())
        if (const Json::Map& each = *goal.AsMap();
            each.GetString("id").ends_with("truck drives") || each.GetString("id").ends_with("trucks meet"))
            needs += std::to_string(each.GetInt("players", 1)) + each["platforms"].Serialize();
    EXPECT_EQ(needs, R"(2["Windows","Mac","Linux"]1null)");
}

TEST_F(GoalsTest, SeveralThingsAreCountedUntilAllWereOnceTrue) {
    const Logged logged;
    Declare("gate", true);
    EXPECT_EQ(Card(), "1/3");
    Declare("gate", false);
    Declare("hatch", false);
    EXPECT_EQ(Card(), "1/3") << "what has once worked counts";
    EXPECT_EQ(GoalReporter::GetReportState("All doors open").lastMissReason, "hatch: it is stuck");
    Declare("hatch", true);
    EXPECT_TRUE(logged.messages.contains(R"(Goal Progress: id="All doors open" name="All doors open" value=2)"))
        << logged.messages;
    Declare("barn", true);
    EXPECT_EQ(Card(), "done");
    EXPECT_TRUE(logged.messages.contains(R"(Goal Reached: id="All doors open" name="All doors open" value=3)"));
}

}  // namespace
}  // namespace game
