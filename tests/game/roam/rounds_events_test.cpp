#include "engine/physics/collider.h"
#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

class RoamRoundsTest : public CatalogEventTable {};

TEST_F(RoamRoundsTest, TheFirstAtTheBeaconScoresAndWhoIsBehindTwice) {
    const int a = Join({30, 0, 0}), b = Join({9, 6.1f, 0});  // the second truck is on a bridge above the beacon
    Begin(FreeroamEventType::ReachAPoint);
    Play(0.1);
    EXPECT_EQ(At(b).score, 0);
    EXPECT_EQ(mode->FormatRowValue(At(a)), "0 · 98ft");
    anchor = {200, 0, 0};
    trucks[a].position = {9, 0, 0};
    Play(0.1);
    EXPECT_EQ(At(a).score, 1);
    trucks[b].position = {200, 0, 0};  // at the next beacon, which hasn't opened yet
    Play(2.3);
    EXPECT_EQ(At(b).score, 0);
    Play(0.3);
    EXPECT_EQ(At(b).score, 2);
    EXPECT_GT(At(b).standing, At(a).standing);
    trucks[b].position = {};
    Play(35);
    EXPECT_EQ(effects.back().code, 2);  // nobody has reached the beacon in time
    At(a).score = 6;
    EXPECT_TRUE(mode->IsComplete(*this));
}

TEST_F(RoamRoundsTest, OnlyLandedCombosCountAndMoreInAFrenzy) {
    const int a = Join({}), b = Join({});
    const auto combo = [&](int slot, int points, bool lands) {
        trucks[slot].tricks.currentMultiplier = 3;
        trucks[slot].tricks.total += points;
        Play(0.1);
        trucks[slot].tricks.currentMultiplier = 0;
        if (!lands) trucks[slot].tricks.total -= points;
        Play(0.1);
    };
    Begin(FreeroamEventType::TrickScoreFrenzy);
    combo(a, 700, true);
    combo(b, 900, false);
    EXPECT_EQ(At(a).score, 700);
    EXPECT_EQ(At(b).score, 0);
    EXPECT_EQ(At(b).aux3, -900);
    combo(b, 100, true);
    EXPECT_EQ(At(b).score, 150);  // more for a player who is far behind
    Play(25);
    combo(b, 100, true);
    EXPECT_EQ(At(b).score, 150 + 300);
    combo(a, 100, true);
    EXPECT_EQ(At(a).score, 700 + 200);
    Play(8);
    combo(a, 100, true);
    EXPECT_EQ(At(a).score, 900 + 100);
    Play(72);
    combo(a, 100, true);
    EXPECT_EQ(At(a).score, 1000 + 200);  // during the last 15 seconds, there are 200 more points
}

TEST_F(RoamRoundsTest, WhoStandsWhenTheTimeIsUpHasLandedTheirCombo) {
    auto& ground = SceneObject::Create("Ground").Add<BoxCollider>();
    ground.SetCentre({0, -1, 0}), ground.SetSize({1000, 2, 1000});
    Frame();
    const int stands = Join({0, 1, 0}), flies = Join({20, 9, 0}), lies = Join({40, 1, 0});
    trucks[lies].rotation = Quat::Euler({0, 0, 180});
    for (const auto type : {FreeroamEventType::TrickScoreFrenzy, FreeroamEventType::LongestCombo2Min}) {
        for (auto& [slot, truck] : trucks) truck.tricks.total = 0;
        Begin(type);
        for (auto& [slot, truck] : trucks) truck.tricks.total = 5000, truck.tricks.currentMultiplier = 4;
        Play(mode->ActiveSeconds());
        EXPECT_EQ(At(stands).score, 0);
        Play(0.05);
        EXPECT_GE(At(stands).score, 5000);
        EXPECT_EQ(At(flies).score, 0);
        EXPECT_EQ(At(lies).score, 0);
    }
}

TEST_F(RoamRoundsTest, OneTruckIsLeftWithoutAPadAndWhoTouchesOneTooEarlyToo) {
    enum { kSub = 0, kPads = 3, kMusic = 1, kScramble = 2 };
    const int a = Join({50, 0, 0}), b = Join({60, 0, 0}), c = Join({70, 0, 0});
    Begin(FreeroamEventType::MusicalTrucks);
    ASSERT_EQ(GetModeData(kPads), 2);
    SetModePoint(0, {}), SetModePoint(1, {0, 0, 100});
    Play(1);
    trucks[c].position = {};  // on the pad before it becomes visible
    Play(0.2);
    trucks[c].position = {70, 0, 0};
    Play(0.5);
    EXPECT_EQ(At(c).aux2, 0);
    trucks[c].position = {4, 0, 0};
    Play(0.1);
    EXPECT_EQ(At(c).aux2, 1);
    while (GetModeData(kSub) == kMusic) Play(0.1);
    trucks[a].position = {5, 0, 0};
    Play(0.1);
    trucks[b].position = {1, 0, 0};  // nearer to this pad, but it is taken
    while (GetModeData(kSub) == kScramble) Play(0.1);
    EXPECT_EQ(At(a).score, 1);
    EXPECT_EQ(At(b).score, 0);
    EXPECT_EQ(At(c).score, 0);

    // The pad of the leader gives one point more.
    Play(2.6);
    SetModePoint(0, {}), SetModePoint(1, {0, 0, 100});
    for (const int slot : {a, b, c}) trucks[slot].position = {60, 0, 0};
    while (GetModeData(kSub) == kMusic) Play(0.1);
    trucks[a].position = {};
    Play(0.1);
    trucks[a].position = {30, 0, 0}, trucks[b].position = {};
    while (GetModeData(kSub) == kScramble) Play(0.1);
    EXPECT_EQ(At(b).score, 2);
}

}  // namespace
}  // namespace game
