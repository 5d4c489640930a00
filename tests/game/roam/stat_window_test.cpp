#include "game/modes/roam/stat_window_mode.h"

#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

// An event that is won by the truck that drives furthest east.
struct FurthestEast final : StatWindowMode {
    bool isBest = false;

    std::string ObjectiveText() const override { return "Drive east."; }
    std::string WinConditionText() const override { return "The furthest wins."; }
    int ReadStat(const EventTruck& truck) const override { return RoundToInt(truck.position.x); }
    bool IsRunningMax() const override { return isBest; }
};

class StatWindowTest : public EventTable {};

TEST_F(StatWindowTest, AFallCostsNothing) {
    struct Case {
        bool isBest;
        int score;
    };
    for (const Case c : {Case{false, 5 + 7}, Case{true, 10}}) {
        participants = {}, trucks.clear();
        FurthestEast event;
        event.isBest = c.isBest;
        const int driver = Join({5, 0, 0});
        Begin(event);
        for (const float x : {10.f, 8.f, 15.f}) {
            trucks[driver].position.x = x;
            Play(event, 0.1);
        }
        EXPECT_EQ(At(driver).score, c.score);
        EXPECT_EQ(At(driver).standing, c.score);
    }
}

TEST_F(StatWindowTest, BotsReachTheirNumberByTheEnd) {
    FurthestEast event;
    const int bot = Join({}, true);
    Begin(event);
    Play(event, event.ActiveSeconds() / 2);
    const int half = At(bot).score;
    EXPECT_GE(half, 300);
    Play(event, event.ActiveSeconds() / 2);
    EXPECT_NEAR(At(bot).score, 2 * half, 20);
}

}  // namespace
}  // namespace game
