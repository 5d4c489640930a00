#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

class RoamRingsTest : public CatalogEventTable {};

TEST_F(RoamRingsTest, GatesInARowCountMoreAndAlsoForWhoIsFarBehind) {
    const int a = Join({500, 0, 0}), b = Join({500, 0, 50});
    anchor = {200, 0, 0};  // where gates appear after the last one was taken
    Begin(FreeroamEventType::BoostGateRush);
    const auto take = [&](int slot) {
        trucks[slot].position = GetModePoint(0);
        Play(1 / 32.0);
        trucks[slot].position = {500, 0, 0};
        SetModePoint(0, {float(slot) * 50, 0, 300});
    };
    int expected = 0;
    for (const int points : {1, 2, 3, 3}) {
        take(a);
        Play(1);
        EXPECT_EQ(At(a).score, expected += points);
    }
    take(b);
    EXPECT_EQ(At(b).score, 2);
    Play(6.1);
    take(a);
    EXPECT_EQ(At(a).score, expected + 1);
    EXPECT_GT(At(a).standing, At(b).standing);
}

TEST_F(RoamRingsTest, TheTrailCountsForWhoFollowsItAndForWhoLosesThem) {
    const int a = Join({}), b = Join({}), c = Join({});
    Begin(FreeroamEventType::FollowTheLeader);
    Play(0.1);
    int blazer = EventModeBase::FlagHolderSlot(*this, Flag::IsIt), chaser = blazer == b ? c : b;
    ASSERT_GE(blazer, 0);
    for (const int slot : {a, b, c}) trucks[slot].position = {0, 0, slot == blazer ? 0.f : 90.f};
    Play(0.1);
    for (int i = 1; i <= 3; i++) {
        trucks[blazer].position = {float(i) * 15, 0, 0};
        Play(0.1);
    }
    for (int i = 1; i <= 3; i++) {
        trucks[chaser].position = {float(i) * 15, 0, 0};
        Play(0.1);
    }
    EXPECT_EQ(At(chaser).score, 1 + 2 + 3);
    trucks[blazer].position.x += 5;  // the truck moves on, but reaches no other ring
    Play(7.5);
    EXPECT_EQ(At(blazer).score, 3 * 2);  // 2 points for each of the 3 rings, since one of two players has missed them
    Play(13);
    EXPECT_FALSE(At(blazer).Has(Flag::IsIt));  // now it is the turn of the player with the fewest points
    EXPECT_FALSE(At(chaser).Has(Flag::IsIt));
}

TEST_F(RoamRingsTest, OnlyWhatTheJudgeCallsCounts) {
    const int a = Join({0, 0, 0});
    Begin(FreeroamEventType::BestScore2Min);
    enum { kCall = 0, kTricks = 4 };
    const auto trick = [&] {
        trucks[a].tricks.currentMultiplier = 1;
        Play(0.1);
        trucks[a].tricks = {.total = trucks[a].tricks.total + 1000};
        Play(0.1);
    };
    SetModeData(kCall, 1);  // the event wants height, which can't be measured without ground
    trick();
    EXPECT_EQ(At(a).score, 0);
    SetModeData(kCall, kTricks);
    trick();
    EXPECT_EQ(At(a).score, 500);
    trick();
    EXPECT_EQ(At(a).score, 500 + 750);  // more for whoever leads the call
    Play(20);
    EXPECT_EQ(At(a).markTick, 0);
    EXPECT_NE(GetModeData(kCall), kTricks);  // the event chooses something else than the player's best discipline
}

}  // namespace
}  // namespace game
