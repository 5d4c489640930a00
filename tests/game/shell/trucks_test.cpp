#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

using Generator::Trucks;

class TrucksTest : public EngineTest {
protected:
    TrucksTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
    ~TrucksTest() override { Trucks::ClearAll(); }

    const TruckAsset& asset_ = *DatabaseAssets::TryGetTruck(74);
};

TEST_F(TrucksTest, APreviewStandsStill) {
    const TruckRoot& truck = Trucks::Create("shown", asset_, {0, 50, 0}, {}, {.isUIPreview = true});
    for (const Collider* collider : truck.GetAll<Collider>(Where::Below, Inactive::Include))
        EXPECT_FALSE(collider->Enabled());
    Run(1);
    EXPECT_EQ(truck.GetTransform().Position(), Vec3(0, 50, 0));
}

TEST_F(TrucksTest, ClearingKeepsWhatIsAskedFor) {
    TruckRoot& kept = Trucks::Create("kept", asset_, {}, {});
    const Ref<TruckRoot> gone = &Trucks::Create("gone", asset_, {9, 0, 0}, {});
    const Ref<TruckRoot> untracked = &Trucks::Create("untracked", asset_, {18, 0, 0}, {}, {.trackForCleanup = false});
    Trucks::playerTruck = gone;
    TruckRoot* const exceptions[] = {&kept};
    Trucks::ClearAllExcept(exceptions);
    Frame();
    EXPECT_FALSE(gone);
    EXPECT_FALSE(Trucks::playerTruck);
    EXPECT_TRUE(untracked);
    ASSERT_EQ(Trucks::Spawned().size(), 1);
    EXPECT_EQ(Trucks::Spawned()[0].Get(), &kept);
}

TEST_F(TrucksTest, SaysWhichTemplateIsMissing) {
    TruckAsset unknown = asset_;
    unknown.chassis = "chassis_none";
    try {
        Trucks::Create("player", unknown, {}, {});
        FAIL();
    } catch (const Error& error) {
        EXPECT_STREQ(error.what(), "Chassis prefab not found: 'Chassis/chassis_none' for truck 'player' (OID 74)");
    }
}

}  // namespace game
