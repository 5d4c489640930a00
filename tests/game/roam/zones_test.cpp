#include <set>

#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

class RoamZonesTest : public CatalogEventTable {};

TEST_F(RoamZonesTest, OnlyWhoIsAloneOnTheHillGainsTime) {
    const int a = Join({14, 9, 0}), b = Join({40, 0, 0});
    Begin(FreeroamEventType::KingOfTheHill);
    Play(8.1);
    EXPECT_EQ(At(a).score, 8);
    trucks[b].position = {-5, 0, 0};
    Play(5);
    EXPECT_EQ(At(a).score, 8);
    EXPECT_EQ(At(b).score, 0);
    trucks[a].position = {14.1f, 0, 0};
    Play(4.1);
    EXPECT_EQ(At(b).score, 5);  // the player with fewer points gains more
    anchor = {100, 0, 0};       // where the second next hill appears
    Play(13);
    EXPECT_EQ(EventModeBase::Zone(*this)->segment, 1);
}

TEST_F(RoamZonesTest, BotsTakeTurnsOnTheHillAndTwoGoAgainstAPlayerWhoLeads) {
    for (int i = 0; i < 5; i++) Join({40, 0, float(i)}, true);
    const int player = Join({90, 0, 0});
    Begin(FreeroamEventType::KingOfTheHill);
    std::set<int> tried;
    const auto comers = [&] {
        int there = 0;
        for (int slot = 0; slot < 5; slot++)
            if (Length(mode->GetBotTarget(*this, At(slot)).point) < 14) there++, tried.insert(slot);
        return there;
    };
    for (int turn = 0; turn < 4; turn++, Play(6)) EXPECT_EQ(comers(), 1);
    EXPECT_EQ(tried.size(), 4);
    At(player).aux = At(player).standing = 100;
    EXPECT_EQ(comers(), 2);
}

TEST_F(RoamZonesTest, TheHillDoesNotComeToWhoeverWaitsForIt) {
    Join({10, 0, 0});
    Begin(FreeroamEventType::KingOfTheHill);
    anchor = {60, 0, 0};  // what is planned from now on lies there
    Play(24);
    EXPECT_EQ(GetModePoint(0), Vec3());
    Play(0.9);
    EXPECT_EQ(GetModePoint(0), anchor);
}

TEST_F(RoamZonesTest, CombosCountWhereTheyEndAndMoreTheHotterItIs) {
    const int a = Join({0, 0, 0}), b = Join({50, 0, 0});
    const auto trick = [&](int slot, int points) {
        trucks[slot].tricks.currentMultiplier = 1;
        trucks[slot].tricks.total += points;
        Play(0.5);
        trucks[slot].tricks.currentMultiplier = 0;
        Play(0.1);
    };
    Begin(FreeroamEventType::HotZoneTricks);
    Play(0.5);
    trick(a, 100);
    trick(b, 100);  // outside of the zone, so it doesn't count
    EXPECT_EQ(At(a).score, 100);
    EXPECT_EQ(At(b).score, 0);
    Play(9);
    trucks[b].position = {};
    Play(0.1);
    trucks[b].position = {50, 0, 0};  // the player has just left the zone
    trick(b, 100);
    EXPECT_EQ(At(b).score, 250);  // doubled, and a quarter more for the player who is behind
    Play(2);
    trick(b, 100);
    EXPECT_EQ(At(b).score, 250);
}

TEST_F(RoamZonesTest, TheBiggestComboWearsTheCrownAndACrashLosesIt) {
    const int a = Join({0, 0, 0}), b = Join({50, 0, 0});
    const auto combo = [&](int slot, int points, int kept) {
        trucks[slot].tricks.currentMultiplier = 2;
        trucks[slot].tricks.total += points;
        Play(0.1);
        trucks[slot].tricks.currentMultiplier = 0;
        trucks[slot].tricks.total += kept - points;
        Play(0.1);
    };
    Begin(FreeroamEventType::LongestCombo2Min);
    combo(a, 4500, 4500);
    EXPECT_EQ(At(a).standing, 4500);
    combo(b, 9000, 0);  // a combo that ended in a crash
    EXPECT_EQ(At(b).standing, 0);
    combo(b, 4000, 4000);
    EXPECT_EQ(At(b).standing, 5000);
    EXPECT_EQ(At(b).score, 4000);
    ASSERT_EQ(effects.size(), 3u);
    EXPECT_EQ(effects.back().a, 5000);
    EXPECT_EQ(EventModeBase::LeaderSlot(*this), b);
}

}  // namespace
}  // namespace game
