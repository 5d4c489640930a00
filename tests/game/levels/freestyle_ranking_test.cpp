#include "game/modes/career/freestyle_ranking.h"

#include <gtest/gtest.h>

#include <set>

#include "game/data/records/level_asset.h"
#include "game/data/records/truck_asset.h"

namespace game {

class FreestyleRankingTest : public testing::Test {
protected:
    FreestyleRankingTest() {
        for (int i = 0; i < 12; i++) {
            trucks_[i].oid = i + 1;
            trucks_[i].difficulty = float(i) / 11;
            field_.push_back(&trucks_[i]);
        }
        level_.oid = 3;
        level_.maxFreestyleScore = 1000;
    }

    FreestyleRanking Rank(int score) const {
        return RankFreestyle(level_, field_, trucks_[11], score, FreestyleResults(0, 3));
    }

    LevelAsset level_;
    TruckAsset trucks_[12];
    std::vector<TruckAsset*> field_;
};

TEST_F(FreestyleRankingTest, EqualRunsMeetEqualOpponents) {
    const FreestyleRanking ranking = Rank(700);
    ASSERT_EQ(ranking.results.size(), 12u);
    std::set<int> scores;
    for (const FreestyleResult& result : ranking.results) {
        EXPECT_LE(result.points, 1000);
        EXPECT_GE(result.points, 590);
        scores.insert(result.points);
    }
    EXPECT_GE(scores.size(), 11u);
    EXPECT_EQ(ranking.results[0].points, 1000);  // the hardest opponent gets the highest possible score
    const FreestyleRanking again = Rank(700);
    for (std::size_t i = 0; i < 12; i++) EXPECT_EQ(ranking.results[i].points, again.results[i].points);
}

TEST_F(FreestyleRankingTest, ADrawIsThePlayers) {
    const FreestyleRanking ranking = Rank(1000);
    EXPECT_EQ(ranking.player.position, 1);
    EXPECT_TRUE(ranking.results[0].isPlayer);
}

}  // namespace game
