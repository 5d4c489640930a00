#include "game/modes/menus/truck_carousel.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "game/data/store/upgrades.h"
#include "game/modes/career/single_events.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;

namespace game {

class TruckCarouselTest : public DatabaseTest {
protected:
    ~TruckCarouselTest() override { DatabaseAssets::Apply(); }

    // A small catalogue in which each rule of the sorting decides once.
    TruckCarouselTest() {
        struct Row {
            int oid, cost;
            const char* name;
            bool premium, isNew, bought;
        };
        constexpr Row kRows[] = {
            {4, 165000, "G", false, false, false}, {3, 165001, "H", false, false, false},
            {9, 165000, "A", false, true, false},  {1, 100, "F", true, true, false},
            {2, 100, "E", true, false, false},     {5, 200000, "D", false, false, true},
            {6, 200000, "c", false, true, true},   {7, 300000, "B", false, false, true},
        };
        Database::profile->latestTruckSeenVersion = "2.0.0.0";
        DatabaseAssets::AllTrucks.clear();
        DatabaseAssets::AllTrucksUnfiltered.clear();
        for (const Row& row : kRows) {
            DatabaseAssets::AddTruck({.oid = row.oid,
                                      .displayName = row.name,
                                      .addedVersion = Version(row.isNew ? "3.0" : "1.0"),
                                      .cost = row.cost,
                                      .isInApp = row.premium});
            if (row.bought) Database::SetUnlockedTruck(row.oid);
        }
    }

    static std::vector<int> Order(TruckCarousel carousel) {
        std::vector<int> oids;
        for (const TruckAsset* truck : carousel.SortTruckList()) oids.push_back(truck->oid);
        return oids;
    }
};

TEST_F(TruckCarouselTest, FollowsTheOrderThatThePlayerChose) {
    EXPECT_EQ(Order(TruckCarousel()), (std::vector{1, 2, 7, 5, 6, 3, 4, 9})) << "by worth, at first";
    const std::pair<int, std::vector<int>> cases[] = {
        {0, {7, 6, 5, 2, 1, 9, 4, 3}}, {1, {1, 2, 5, 6, 7, 3, 4, 9}}, {3, {7, 6, 5, 2, 1, 4, 3, 9}}};
    for (const auto& [sort, order] : cases) {
        Preferences::Set("TruckCollectionSort", sort);
        EXPECT_EQ(Order(TruckCarousel()), order) << sort;
    }
}

TEST_F(TruckCarouselTest, ANewPlayerSeesWhatHisCashBuys) { EXPECT_EQ(Order(TruckCarousel(true)), (std::vector{4, 9})); }

TEST_F(TruckCarouselTest, GoesRoundAndFindsATruckForOneThatIsGone) {
    TruckCarousel carousel;
    carousel.StartAt(77);
    EXPECT_EQ(carousel.GetSelectedTruck().oid, 1);
    EXPECT_EQ(carousel.GetPreviousTruck().oid, 9);
    EXPECT_EQ(carousel.Following(2).oid, 2);
    EXPECT_EQ(carousel.GetNextTruck().oid, 1);
}

using PowerGateTest = DatabaseTest;

TEST_F(PowerGateTest, AsksForWhatTheLevelAsks) {
    using enum TruckHorsepowerState;
    const TruckAsset& truck = *Database::Truck(1);  // 650 hp, 1300 at most
    Database::SetUnlockedTruck(truck.oid);
    const auto at = [&](int level) { return CheckPlayerTruckPower(truck, DatabaseAssets::LevelByIndex(level - 1)); };
    EXPECT_EQ((std::array{at(1), at(7), at(12), at(17)}),
              (std::array{NotEnoughPower, NotEnoughPower, NotEnoughMaxPower, ReachReqPower}));
    Database::AttachFullPowerUpgrades(truck.oid);
    EXPECT_EQ((std::array{at(1), at(7), at(12)}), (std::array{ReachReqPower, ReachReqPower, NotEnoughMaxPower}));
}

}  // namespace game
