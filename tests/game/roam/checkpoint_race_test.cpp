#include "game/modes/roam/events/checkpoint_race.h"

#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

class CheckpointRaceTest : public EventTable {
protected:
    using Mode = CheckpointRaceMode;
    Mode race;

    void Draw(std::initializer_list<Vec3> route) { stroke = route, anchor = *route.begin(); }
    void Pass(int slot, int gate) {
        trucks[slot].position = Mode::GatePos(*this, gate);
        Play(race, 1 / 32.0);
    }
};

TEST_F(CheckpointRaceTest, ARouteGetsGatesAndLapsByItsLength) {
    struct Case {
        float length;
        bool closed;
        int gates, steps;
    };
    for (const Case c : {Case{89, false, 2, 1}, Case{90, false, 3, 2}, Case{640, false, 12, 11}, Case{149, true, 3, 2},
                         Case{152, true, 3, 9}, Case{400, true, 7, 14}, Case{600, true, 10, 10}}) {
        const float side = c.length / 4;
        if (c.closed) Draw({{}, {side, 0, 0}, {side, 0, side}, {0, 0, side}, {}});
        else Draw({{}, {0, 0, c.length}});
        race.Setup(*this);
        EXPECT_EQ(Mode::GateCount(*this), c.gates) << c.length;
        EXPECT_EQ(Mode::TotalSteps(*this), c.steps) << c.length;
    }
    stroke.clear();
    race.Setup(*this);
    EXPECT_EQ(Mode::TotalSteps(*this), 18);
}

TEST_F(CheckpointRaceTest, WhoIsFirstThroughAllGatesWinsAndTheOthersGetALastCall) {
    const int fast = Join({500, 0, 0}), slow = Join({500, 0, 9}), bot = Join({500, 0, 20}, true);
    Draw({{}, {0, 0, 180}});  // the gates are at 0, 60, 120 and 180 m
    Begin(race);
    Play(race, 1);
    Pass(fast, 2);  // gates must be passed in order
    EXPECT_EQ(At(fast).aux, 0);
    Pass(fast, 1);
    Play(race, 1.25);
    Pass(slow, 1);
    EXPECT_EQ(Mode::SplitText(RoundToInt(TicksToSeconds(At(slow).aux2) * 10)), "+1.3s");
    EXPECT_GT(At(fast).standing, At(bot).standing);

    Pass(fast, 2);
    Pass(fast, 3);
    EXPECT_TRUE(At(fast).Has(Flag::Finished));
    EXPECT_EQ(At(fast).aux3, 1);
    EXPECT_EQ(effects.back().code, uint8_t(Mode::Fx::Finished));
    EXPECT_FALSE(race.IsComplete(*this));
    // A truck that is two gates behind can pass from further away.
    trucks[slow].position = Mode::GatePos(*this, 2) + Vec3{15, 0, 0};
    Play(race, 1 / 32.0);
    EXPECT_EQ(At(slow).aux, 2);
    Play(race, 19);
    EXPECT_FALSE(race.IsComplete(*this));
    Play(race, 1);
    EXPECT_TRUE(race.IsComplete(*this));
}

TEST_F(CheckpointRaceTest, NobodyWaitsForBots) {
    const int human = Join({500, 0, 0});
    Join({500, 0, 9}, true);
    Draw({{}, {0, 0, 60}});
    Begin(race);
    EXPECT_FALSE(race.IsComplete(*this));
    Pass(human, 1);
    EXPECT_TRUE(race.IsComplete(*this));
}

}  // namespace
}  // namespace game
