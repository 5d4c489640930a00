#include <algorithm>

#include "game/data/records/unlocks.h"
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/data/store/truck_damage.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;
using namespace game::Database;

namespace {

class CareerTest : public DatabaseTest {
protected:
    static DragResult Run(float seconds, int level = 3) {
        DragResult result;
        result.level = level;
        if (seconds > 0) result.splits = {seconds, 0, 0};
        return result;
    }
    static FreestyleResult Show(int points, int level = 3) {
        FreestyleResult result;
        result.level = level;
        result.points = points;
        return result;
    }
};

TEST_F(CareerTest, OpensLevels) {
    EXPECT_TRUE(IsLevelUnlocked(*Level(1)));
    EXPECT_FALSE(IsLevelUnlocked(*Level(4)));
    EXPECT_TRUE(SetUnlockedLevel(4));
    EXPECT_FALSE(SetUnlockedLevel(4));
    EXPECT_TRUE(IsLevelUnlocked(*Level(4)));
    EXPECT_EQ(FindUnlockedLevels().size(), 2u);
}

TEST_F(CareerTest, KeepsTheBestShow) {
    EXPECT_TRUE(SetFreestyleScore(Show(5000)));
    EXPECT_FALSE(SetFreestyleScore(Show(4000)));
    EXPECT_TRUE(SetFreestyleScore(Show(6000)));
    EXPECT_TRUE(SetFreestyleScore(Show(0, 5)));
    OpenAgain();
    EXPECT_EQ(ObjectDb()->All<FreestyleResult>().size(), 2u);
    EXPECT_EQ(GetFreestyleScore(3)->points, 6000);
    EXPECT_FALSE(GetFreestyleScore(5));
    EXPECT_EQ(GetTotalFreestylePoints(), 6000);
}

TEST_F(CareerTest, KeepsTheFastestRun) {
    for (const float seconds : {10.0f, 12.0f, 9.0f, 11.0f, 9.0f}) SetDragScore(Run(seconds));
    EXPECT_EQ(ObjectDb()->All<DragResult>().size(), 4u);  // the result of 10 was replaced by a better one
    SetDragScore(Run(0));                                 // 0: no time was measured
    EXPECT_EQ(FindBestDragResult(3)->Total(), 9);
    SetDragScore(Run(11.25f, 4));
    EXPECT_EQ(GetTotalDragTime(), 20250);

    SetSideBySideScore(Run(8));
    EXPECT_EQ(FindBestSideBySideResult(3)->Total(), 8);
}

TEST_F(CareerTest, ComparesOnlyTimesOfTheSameCourse) {
    StoreObject(Run(5));  // as it was stored when the arena's races led another way
    EXPECT_FALSE(FindBestDragResult(3));
    SetDragScore(Run(9));
    EXPECT_EQ(FindBestDragResult(3)->Total(), 9);
    EXPECT_EQ(ObjectDb()->All<DragResult>().size(), 2u) << "old times stay";
}

TEST_F(CareerTest, ATrophyOutlastsAWorseOne) {
    profile->truck = 7;
    for (const std::vector<int>& positions : {std::vector{7, 2, 3}, std::vector{2, 3, 7}}) {
        ChampionshipResults run(1);
        StoreObject(run);
        AddChampionshipResults(run, positions);
    }
    EXPECT_EQ(GetChampionshipProgress(1).events[0], 3);
}

TEST_F(CareerTest, RunsAChampionship) {
    ASSERT_EQ(Events(1).size(), 16u);
    profile->truck = 7;
    ChampionshipResults run(1);
    run.truck = 7;
    StoreObject(run);
    std::vector<ChampionshipEntrant> entrants;
    std::vector<int> positions;
    for (int truck = 1; truck <= 12; truck++) {
        entrants.emplace_back(run.oid, truck).difficulty = float(truck);
        positions.push_back(truck == 1 ? 99 : 14 - truck);  // 99 isn't among the entrants. After it come 12, 11 ... 2
    }
    StoreObjects(entrants);

    AddChampionshipResults(run, positions);  // the player is seventh
    std::swap(positions[1], positions[6]);
    AddChampionshipResults(run, positions);  // this time the player is second
    OpenAgain();

    const auto found = FindUnfinishedChampionship(1);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->nextEvent, 2);
    EXPECT_EQ(found->eventTrophies[0], 0);
    EXPECT_EQ(found->eventTrophies[1], 2);
    EXPECT_EQ(GetChampionshipProgress(1).events[1], 2);
    const auto table = FindChampionshipEntrants(found->oid);
    EXPECT_EQ(table[0].truck, 11);  // twice 18 points
    EXPECT_EQ(table[0].points, 36);
    EXPECT_EQ(table[2].truck, 12);  // 25 and 5 points
    EXPECT_EQ(table.back().points, 0);
    EXPECT_EQ(table.back().truck, 2) << "on equal points, the latest event decides";

    const TruckAssets trucks = FindChampionshipTrucks(found->oid, Truck(7));
    ASSERT_EQ(trucks.size(), 11u);
    for (const TruckAsset* truck : trucks) EXPECT_EQ(truck->difficulty, float(truck->oid));

    run.finished = DateTime::Now();
    StoreObject(run);
    EXPECT_FALSE(FindUnfinishedChampionship(1));
    EXPECT_FALSE(HasDriven(1)) << "it was given up after two events";
    run.nextEvent = 16;
    StoreObject(run);
    EXPECT_TRUE(HasDriven(1));
    EXPECT_FALSE(HasDriven(2));
}

TEST_F(CareerTest, OpponentsGetHarder) {
    const TruckAssets competitors = Trucks(14, false, nullptr);
    competitors[12]->difficulty = 5;
    SetDifficulties(competitors);
    EXPECT_EQ(competitors[2]->difficulty, 0.2f);
    EXPECT_EQ(competitors[9]->prevDifficulty, 0.7f);
    EXPECT_EQ(competitors[12]->difficulty, 5);
}

TEST_F(CareerTest, TrucksKeepTheirDents) {
    DamageInfo damage;
    damage.hits.resize(150);
    for (game::GameEntities::Hit& hit : damage.hits) hit.position = {1, -1, 0};
    damage.hits[3].position = {};
    damage.meshState.resize(5000);
    SaveTruckDamage(7, damage);
    damage.hits[5].power = 9;
    SaveTruckDamage(7, damage);
    OpenAgain();
    const auto found = GetTruckDamage(7);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->hits.size(), 99u);
    EXPECT_EQ(found->hits[4].power, 9);
    EXPECT_EQ(found->meshState.size(), 5000u);
    EXPECT_FALSE(GetTruckDamage(8));
}

}  // namespace
