#include "game/driving/wheels/wheels.h"
#include "game/levels/objects/zones/gravity_zone.h"
#include "game/levels/objects/zones/magnet.h"
#include "game/levels/objects/zones/wheel_zones.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

static Body& Ball(Vec3 at) {
    SceneObject& ball = SceneObject::Create("Ball");
    ball.GetTransform().SetPosition(at);
    ball.Add<SphereCollider>();
    return ball.Add<Body>();
}

TEST_F(PropsTest, AGravityZonePullsItsOwnWay) {
    auto& zone = *Put("Zones/gravity", {}, 90).Get<GravityZoneData>();
    zone.direction = GravityZoneData::GravityDirection::Left;  // this is the north, since the zone is rotated
    zone.strength = 0.5f;
    const Body& ball = Ball({0, 7, -6});
    Run(1);
    EXPECT_LT(Distance(ball.Velocity(), {0, 0, 4.9f}), 0.5f);
}

TEST_F(PropsTest, ATruckFallsAsItsZoneSaysAndThenAsBefore) {
    TruckRoot& truck = NewTruck();
    Run(1);
    const float own = Fall(truck);
    EXPECT_NEAR(own, 9.81f, 1);
    for (const float strength : {0.f, 0.5f, 2.f}) {
        auto& zone = Put<GravityZoneData>("Zones/gravity");
        zone.strength = strength;
        EXPECT_NEAR(Fall(truck), 9.81f * strength, 0.1f);
        DestroyNow(&zone.GetObject());
        EXPECT_NEAR(Fall(truck), own, 0.1f) << strength;
    }
}

TEST_F(PropsTest, OverlappingZonesLeaveATruckAsItWas) {
    TruckRoot& truck = NewTruck();
    const Wheel& wheel = *truck.allWheels[0];
    Run(1);
    const float grip = wheel.gripFactor, own = Fall(truck);
    for (const float north : {20.f, 26.f}) {
        Put<GravityZoneData>("Zones/gravity", {0, 0, north}).strength = 0.5f;
        Put<GripZoneData>("Zones/grip", {0, 0, north}).grip = 0.5f;
        Put<PhysicsMagnetData>("Zones/magnet", {0, 2, north}).magnetStrength = 0;
        Put("Zones/loop_assist", {0, 0, north});
    }
    ASSERT_TRUE(DriveTo(truck, 23));
    EXPECT_FLOAT_EQ(wheel.gripFactor, grip / 4);
    EXPECT_EQ(wheel.loopAssistZoneCount, 2);

    ASSERT_TRUE(DriveTo(truck, 45));
    EXPECT_EQ(wheel.gripFactor, grip);
    EXPECT_EQ(wheel.loopAssistZoneCount, 0);
    EXPECT_NEAR(Fall(truck), own, 0.3f);
}

TEST_F(PropsTest, AZoneThatGoesLetsGo) {
    TruckRoot& truck = NewTruck();
    Run(1);
    const float grip = truck.allWheels[0]->gripFactor, own = Fall(truck);
    for (const char* zone : {"Zones/gravity", "Zones/grip", "Zones/magnet", "Zones/loop_assist"}) {
        truck.MoveTo({0, 1, 0}, {});
        SceneObject& placed = Put(zone);
        Run(0.1);
        Destroy(&placed);
        Frame();
        EXPECT_NEAR(Fall(truck), own, 0.1f) << zone;
        EXPECT_EQ(truck.allWheels[0]->gripFactor, grip) << zone;
        EXPECT_EQ(truck.allWheels[0]->loopAssistZoneCount, 0) << zone;
    }
}

TEST_F(PropsTest, AMagnetPushesByItsMode) {
    const struct {
        MagnetMode mode;
        bool reversed;
        Vec3 way;
    } cases[] = {{MagnetMode::Attract, false, {-1, 0, 0}},
                 {MagnetMode::Repel, true, {1, 0, 0}},
                 {MagnetMode::DirectionalFlow, false, {-0.707f, 0, 0.707f}},
                 {MagnetMode::DirectionalFlow, true, {-0.707f, 0, -0.707f}},
                 {MagnetMode(0), false, {}}};
    for (float east = 0; const auto& [mode, reversed, way] : cases) {
        auto& magnet = Put<PhysicsMagnetData>("Zones/magnet", {east += 30, 10, 0});
        magnet.magnetMode = mode, magnet.reverseDirection = reversed, magnet.magnetStrength = 10, magnet.assistBoost = 0;
        Body& ball = Ball({east + 3, 10, 0});
        Run(0.05);
        ball.SetVelocity({});
        Run(0.2);
        EXPECT_LT(Distance(ball.Velocity(), way * 2), 0.25f) << int(mode);
    }
}

TEST_F(PropsTest, ABoosterShootsATruckAheadOnItsWheels) {
    TruckRoot& truck = NewTruck();
    Put("Zones/boost", {0, 1, 14});
    ASSERT_TRUE(DriveTo(truck, 26));
    EXPECT_GT(truck.veloKmh, 100);
    Run(1);
    EXPECT_GT(truck.GetTransform().Up().y, 0.9f);
}

TEST_F(PropsTest, ATruckGetsRoundTheLoop) {
    TruckRoot& truck = NewTruck({0, 0, -90});
    Put("Stunts/loop");
    float highest = 0;
    bool wasOverhead = false;
    DriveTo(truck, 40, 20, [&] {
        highest = std::max(highest, truck.GetTransform().Position().y);
        wasOverhead |= truck.GetTransform().Up().y < -0.95f && highest > 19;
    });
    EXPECT_TRUE(wasOverhead) << highest;
    EXPECT_GT(truck.GetTransform().Position().z, 39);
    EXPECT_GT(truck.GetTransform().Up().y, 0.8f);
}

}  // namespace game
