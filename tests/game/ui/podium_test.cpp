#include "engine/physics/collider.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/screens/podium/podium_placement.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

class PodiumPlacementTest : public TruckTest {
protected:
    static void Block(const char* layer, Vec3 at, Vec3 size) {
        SceneObject& block = SceneObject::Create(layer);
        block.SetLayer(Layers::Index(layer));
        block.GetTransform().SetPosition(at);
        block.Add<BoxCollider>().SetSize(size);
    }
    static PodiumPlacement::Stage Find() { return PodiumPlacement::Find(3, {0, 100, 0}, 14, 3); }
};

TEST_F(PodiumPlacementTest, StandsOnTheNearestFlatAndOpenGround) {
    Block("Ground", {0, 99.5f, 0}, {200, 1, 200});
    // The winner stands a little in front of the others.
    EXPECT_LT(Distance(Find().anchors[0].ground, {0, 100, 1.2f}), 0.01f);
    Block("Wall", {0, 102, 0}, {12, 4, 12});
    const PodiumPlacement::Stage aside = Find();
    ASSERT_EQ(aside.anchors.size(), 3u);
    for (const PodiumAnchor& anchor : aside.anchors) {
        EXPECT_GT(std::max(std::abs(anchor.ground.x), std::abs(anchor.ground.z)), 6 + 1.8f);
        EXPECT_NEAR(anchor.ground.y, 100, 0.01f);
    }
    EXPECT_LT(Length(aside.anchors[0].ground - Vec3{0, 100, 0}), 30);
}

TEST_F(PodiumPlacementTest, NothingStandsBetweenTheCameraAndTheTrucks) {
    Block("Ground", {0, 99.5f, 0}, {200, 1, 200});
    const Vec3 pin{4, 101.5f, 9};
    Block("SceneryMedium", pin, {1, 3, 1});
    const PodiumPlacement::Stage stage = Find();
    const Vec3 way = pin - stage.anchors[0].ground;
    const float ahead = Dot(way, stage.facing), aside = std::abs(Dot(way, {stage.facing.z, 0, -stage.facing.x}));
    EXPECT_TRUE(ahead < 0 || ahead > 14 || aside > 4) << ahead << " m ahead, " << aside << " m aside";
}

TEST_F(PodiumPlacementTest, WithoutGroundItStandsWhereItWasWanted) {
    const PodiumPlacement::Stage stage = PodiumPlacement::Find(1, {5000, 100, 0}, 14, 3);
    ASSERT_EQ(stage.anchors.size(), 1u);
    EXPECT_LT(Distance(stage.anchors[0].ground, {5000, 100, 1.2f}), 0.01f);
}

}  // namespace game
