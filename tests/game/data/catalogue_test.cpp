#include <algorithm>
#include <map>
#include <regex>
#include <set>

#include "engine/assets/files.h"
#include "game/data/records/database_assets.h"
#include "tests/engine_test.h"

using namespace engine;
using namespace game;

namespace {

class CatalogueTest : public EngineTest {
protected:
    CatalogueTest() : EngineTest({.pictures = false, .firstScene = false}) {}
};

TEST_F(CatalogueTest, IsComplete) {
    using namespace game::DatabaseAssets;
    EXPECT_EQ(AllTrucks.size(), 126u);
    EXPECT_EQ(AllLiveryTemplates.size(), 36u);
    EXPECT_EQ(AllUpgrades.size(), 49u);
    EXPECT_EQ(AllLevels.size(), 40u);
    EXPECT_EQ(AllChampionships.size(), 5u);
    EXPECT_EQ(AllEvents.size(), 96u);
    EXPECT_EQ(std::ranges::count(AllTrucks, true, &TruckAsset::isInApp), 37);

    EXPECT_EQ(AllTrucks[86]->displayName, "KING KONG");
    EXPECT_EQ(TryGetTruck(101), nullptr);
    EXPECT_EQ(TryGetTruck(1038)->displayName, "SEMI 3");
    EXPECT_EQ(TryGetTruck(26)->upgradePrefab[4][2], "old_suspension_2");
    EXPECT_EQ(AllLevels[6].prefab, "level_07");
    EXPECT_EQ(AllLevels[32].minFreestyleScore, 560000);
    EXPECT_EQ(LevelByIndex(40).oid, 1);

    const UpgradeAsset& intake = AllUpgrades[6];
    EXPECT_EQ(intake.prefab + " " + intake.prefabIcon + " " + intake.PartName(), "intake_2 intake_icon_2 INJECTOR HAT");
    EXPECT_EQ(AllUpgrades[12].PartName(), "EXHAUST 3");
    EXPECT_EQ(AllUpgrades.back().partName, "FULL HYDRO");
}

TEST_F(CatalogueTest, SomeTrucksAreNewToThePlayer) {
    const TruckAsset& dynamo = *DatabaseAssets::TryGetTruck(120);  // its data was delivered with 3.94
    EXPECT_TRUE(dynamo.IsNew(Version("3.93.0.0")));
    EXPECT_FALSE(dynamo.IsNew(Version("3.94.0.0")));
    EXPECT_FALSE(DatabaseAssets::TryGetTruck(1)->IsNew(Version()));
}

// The maker of bodies subtracts the offset in this row from the mesh, so both must be equal.
TEST_F(CatalogueTest, TrucksHaveTheirBodiesAndChassis) {
    for (const TruckAsset* truck : DatabaseAssets::AllTrucks) {
        const auto body = Files::Read("content/Body/" + truck->body + ".truck");
        ASSERT_TRUE(body) << truck->body;
        std::smatch offset;
        const std::string text(AsText(*body));
        ASSERT_TRUE(std::regex_search(text, offset, std::regex("offset=([^,]+),([^,]+),(\\S+)"))) << truck->body;
        const float at[] = {truck->bodyPositionX, truck->bodyPositionY, truck->bodyPositionZ};
        for (int i = 0; i < 3; i++) EXPECT_FLOAT_EQ(std::stof(offset[i + 1]), at[i]) << truck->body;
        EXPECT_TRUE(std::filesystem::exists("content/Chassis/" + truck->chassis + ".chassis")) << truck->chassis;
    }
}

TEST_F(CatalogueTest, APaintedTruckGoesButWhoHoldsItMayReadIt) {
    TruckAsset& painted = DatabaseAssets::AddTruck({.oid = 2000, .displayName = "MINE"});
    EXPECT_EQ(painted.index, 126);
    EXPECT_EQ(DatabaseAssets::TryGetTruck(2000), &painted);
    DatabaseAssets::RemoveTruck(2000);
    EXPECT_EQ(DatabaseAssets::TryGetTruck(2000), nullptr);
    EXPECT_EQ(painted.displayName, "MINE");
}

}  // namespace
