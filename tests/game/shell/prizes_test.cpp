#include "game/shell/prizes.h"

#include <gtest/gtest.h>

#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"

namespace game {

// The amounts are promised: menus show them before the event, and players compare.
TEST(PrizesTest, EachPlaceOfTheCareerIsPaid) {
    const LevelAsset level;
    ChampionshipInfo championship;
    championship.positionEarnings = {500, 300, 100};
    struct Case {
        int place, event, championship;
    };
    for (const Case& each : {Case{1, 120'000, 1000}, {2, 90'000, 600}, {9, 3000, 0}, {13, 0, 0}, {0, 120'000, 1000}}) {
        EXPECT_EQ(Prizes::ForEvent(level, each.place).Cash(), each.event) << each.place;
        EXPECT_EQ(Prizes::ForChampionship(championship, each.place).Cash(), each.championship) << each.place;
    }
}

TEST(PrizesTest, SponsorsPayForShowAndForAwards) {
    const LevelAsset level;
    struct Case {
        int points, stuck, cash;
    };
    for (const Case& each : {Case{0, 0, 0}, {10'000, 1, 6000}, {10'000, 4, 1500}, {2'000'000'000, 1, 30'000}})
        EXPECT_EQ(Prizes::FreestyleSponsor(level, each.points, each.stuck).Cash(), each.cash) << each.points;
    EXPECT_EQ(Prizes::DragSponsor(level, {}).Cash(), 0);
    EXPECT_EQ(Prizes::DragSponsor(level, {.fastest = true, .crowdFavourite = true}).Cash(), 6000);
}

TEST(PrizesTest, RunsInPlayersLevelsAndLeaguesHaveLimits) {
    EXPECT_EQ(Prizes::ForPlayersLevel(10.9).Cash(), 480);
    EXPECT_EQ(Prizes::ForPlayersLevel(5000).Cash(), 5760);
    EXPECT_EQ(Prizes::ForLeagueRun(true, 0), 1000);
    EXPECT_EQ(Prizes::ForLeagueRun(false, -2), 0);
    EXPECT_EQ(Prizes::ForLeagueRun(false, 1), 250);
    EXPECT_EQ(Prizes::ForLeagueRun(false, 30), 1000);
    EXPECT_EQ(LeaguePrizes::ForPlace(3, 7), 100'000);
    EXPECT_EQ(LeaguePrizes::ForPlace(4, 7), 0);
}

TEST(PrizesTest, AMatchOfFewIsPaidLess) {
    using Places = std::array<int, 4>;
    const std::pair<int, Places> cases[] = {
        {0, {2500, 1250, 500, 500}}, {3, {7500, 3750, 1500, 1500}}, {8, {10000, 5000, 2000, 2000}}};
    for (const auto& [competed, places] : cases) EXPECT_EQ(MultiplayerCashPrizes::ForField(competed), places) << competed;
}

}  // namespace game
