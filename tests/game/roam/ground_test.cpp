#include "game/modes/roam/ground.h"

#include <gtest/gtest.h>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "tests/engine_test.h"

using namespace engine;
using namespace game;

class GroundTest : public EngineTest {
protected:
    GroundTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static SceneObject& AddBox(float height, Vec3 size) {
        SceneObject& box = SceneObject::Create("Box");
        box.SetLayer(engine::Layers::Index("Ground"));
        box.GetTransform().SetPosition({0, height - size.y / 2, 0});
        box.Add<BoxCollider>().SetSize(size);
        return box;
    }
    static SceneObject& AddPlate(float height) { return AddBox(height, {10, 0.1f, 10}); }
};

TEST_F(GroundTest, IsFoundBelowAnyNumberOfBodies) {
    AddPlate(2);
    for (int i = 0; i < 40; i++) AddPlate(5 + 0.25f * float(i / 2)).Add<Body>().SetKinematic(true);  // two at each height
    const auto below = Ground::Below({0, 20, 0}, 1, 60);
    ASSERT_TRUE(below);
    EXPECT_NEAR(below->point.y, 2, 1e-3f);
    EXPECT_TRUE(Ground::HasRoomAbove({0, 2, 0}));

    AddPlate(5.1f);  // one of the plates is a fixed ceiling
    EXPECT_FALSE(Ground::HasRoomAbove({0, 2, 0}));
}

TEST_F(GroundTest, TrucksStartBesideContainersNotOnThem) {
    AddBox(0, {60, 1, 60});
    AddBox(5, {2.4f, 5, 6});
    const Vec3 start = Ground::SnapToOpenGround({0, 0, 0}, {0, 0, 20});
    EXPECT_NEAR(start.y, 1.5f, 0.01f) << "it always starts that high above the ground";
    EXPECT_GT(start.z, 5);
}

// The rings of events lie on the ground, whatever fence they cross.
TEST_F(GroundTest, LiesBelowFencesOnWhichTrucksCouldLand) {
    AddPlate(2);
    AddBox(8, {10, 6, 0.7f}).SetLayer(engine::Layers::Index("Wall"));
    EXPECT_NEAR(Ground::Below({0, 0, 0})->point.y, 2, 1e-3f);
    EXPECT_NEAR(Ground::Under({0, 0, 0}, 50, 120)->point.y, 8, 1e-3f);
}
