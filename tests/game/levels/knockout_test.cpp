#include <algorithm>

#include "game/data/records/database_assets.h"
#include "game/data/store/levels.h"
#include "game/run/drag/heat_result.h"
#include "game/run/drag/invented_runs.h"
#include "game/run/run_rules.h"
#include "tests/game/data/database_fixture.h"

namespace game {

class KnockoutTest : public DatabaseTest {
protected:
    static constexpr int kPlayer = 3;

    static Fixture Twelve() {
        std::vector<Fixture::Entrant> entrants;
        for (int truck = 1; truck <= 12; truck++) entrants.push_back({truck, truck == kPlayer});
        return Fixture(entrants, 1, 0, true);
    }
    // Drives one round, in which the truck with the lower number is always faster.
    static void Race(Fixture& fixture, float each = 1, bool finished = true) {
        const auto run = [&](Fixture::Entrant entrant) {
            return Fixture::Run{entrant, {5, 5, each * float(entrant.truck)}, 100 * entrant.truck, 0, finished};
        };
        while (const auto pair = fixture.GetPair()) {
            EXPECT_FALSE(pair->two.humanControlled);
            if (fixture.SetPair(run(pair->one), run(pair->two)) != Fixture::FixtureEvent::NextPair) return;
        }
    }
    static std::vector<int> Queue(const Fixture& fixture) {
        std::vector<int> trucks;
        for (const Fixture::Entrant& entrant : fixture.RoundEntrants()) trucks.push_back(entrant.truck);
        return trucks;
    }
};

TEST_F(KnockoutTest, TheFastestMeetTheSlowestAndEverybodyGetsAPlace) {
    Fixture fixture = Twelve();
    Race(fixture);
    EXPECT_EQ(Queue(fixture), (std::vector{1, 8, 2, 7, 3, 6, 4, 5}));
    Race(fixture);
    Race(fixture);
    EXPECT_EQ(Queue(fixture), (std::vector{1, 3}));
    Race(fixture);
    EXPECT_EQ(fixture.results.positions, (std::vector{1, 3, 2, 4, 5, 6, 7, 8, 9, 10, 11, 12}));
    EXPECT_FALSE(fixture.GetPair());
    EXPECT_EQ(fixture.fastestDrag, 1);
    EXPECT_EQ(fixture.biggestScore, 12);
    EXPECT_EQ(Database::FindBestDragResult(1)->Total(), 13);
}

TEST_F(KnockoutTest, WhoGoesOnAfterATieIsRankedAsTheWinner) {
    Fixture fixture = Twelve();
    Race(fixture);
    for (int round = 0; round < 3; round++) Race(fixture, 0);
    EXPECT_EQ(fixture.results.positions[0], Queue(fixture).at(0));
    std::vector<int> placed = fixture.results.positions;
    std::ranges::sort(placed);
    EXPECT_EQ(std::ranges::adjacent_find(placed), placed.end());
}

TEST_F(KnockoutTest, ARunThatWasGivenUpIsNobodysBestTime) {
    Fixture fixture = Twelve();
    Race(fixture, 1, false);
    EXPECT_FALSE(Database::FindBestDragResult(1));
    EXPECT_FALSE(fixture.FindBestResult(kPlayer));
}

TEST_F(KnockoutTest, TheTimeOfALostRaceIsKeptOnceWhenItIsDrivenAgain) {
    Fixture fixture = Twelve();
    const Fixture::Run fast{{kPlayer, true}, {4, 4, 4}}, faster{{1, false}, {4, 4, 3}};
    for (int i = 0; i < 2; i++) fixture.KeepTimeOfLost(fast, faster);
    EXPECT_EQ(Database::FindBestDragResult(1)->Total(), 12);
    EXPECT_EQ(Database::ObjectDb()->All<GameEntities::DragResult>().size(), 1u);
    EXPECT_TRUE(fixture.dragResults.empty());
}

TEST_F(KnockoutTest, OpponentsGrowWithThePlayerWithinLimits) {
    for (int race = 0; race < 30; race++) DragDifficulty::Win(1), DragDifficulty::Loss(2);
    EXPECT_EQ(DragDifficulty::Get(1), 1.5f);
    EXPECT_EQ(DragDifficulty::Get(2), 0.7f);
    EXPECT_EQ(DragDifficulty::Get(3), 1);
}

TEST(HeatResults, SayWhoHasWonAndByHowMuch) {
    using enum HeatResult::Outcome;
    LevelAsset level;
    level.allowedTime = 30;
    level.minSplit.fill(3.31f);
    constexpr HeatFacts::Lane twelve{{4, 4, 4}, true}, onItsWay{{4, 0, 0}, false, 0, 0.4f},
        farther{{4, 0, 0}, false, 0, 0.5f};
    const struct {
        const char* what;
        HeatFacts facts;
        bool won;
        HeatResult::Outcome player, competitor;
        float competitorTotal;
    } cases[] = {
        {"both finish", {twelve, {{4, 4, 4.5f}, true}}, true, Timed, Timed, 12.5f},
        {"a dead heat", {twelve, twelve}, true, Timed, Timed, 12.001f},
        {"he was waited for", {twelve, onItsWay, false, {4, 4, 4}}, true, Timed, Timed, 17},
        {"he would take too long", {twelve, onItsWay, false, {4, 20, 20}}, true, Timed, DNF, 30},
        {"nobody arrives", {onItsWay, farther, false, {4, 4, 4}}, false, DNF, DNF, 30},
        {"nobody arrives, but the player came farther", {farther, onItsWay, false, {4, 4, 4}}, true, DNF, DNF, 30},
        {"he has stood before a wall", {{}, {}, false, {4, 4, 4}}, false, DNF, DNF, 30},
        {"given up", {twelve, onItsWay, true, {9, 5, 5}}, false, Forfeit, Timed, 14},
        {"given up against nobody", {onItsWay, onItsWay, true, {9, 50, 5}}, false, Forfeit, Timed, 59},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        const HeatResult result(row.facts, level);
        EXPECT_EQ(result.Won(), row.won);
        EXPECT_EQ(result.player.outcome, row.player);
        EXPECT_EQ(result.competitor.outcome, row.competitor);
        EXPECT_FLOAT_EQ(result.competitor.total, row.competitorTotal);
        EXPECT_EQ(Total(result.PlayerRanked()) < Total(result.CompetitorRanked()), row.won) << "the fixture must agree";
    }
}

}  // namespace game
