#include "engine/physics/joint.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tearing/damage_piece.h"
#include "game/levels/objects/breaking/glass.h"
#include "game/levels/objects/breaking/grass.h"
#include "game/levels/objects/breaking/joints.h"
#include "game/levels/objects/breaking/prop_data.h"
#include "game/levels/objects/moving/flipper.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

static std::size_t Shards() { return Find::ByTag("Debris").size(); }

TEST_F(PropsTest, ATruckDrivesThroughGlassWithoutSlowing) {
    TruckRoot& truck = NewTruck();
    auto& pane = Put<GlassFractureOnCollision>("Crushables/glass_pane", {0, 0, 30});
    int breaks = 0;
    const Subscription listening = pane.shattered.Add([&](Vec3 origin) {
        breaks++;
        EXPECT_NEAR(origin.z, 30, 1);
    });
    ASSERT_TRUE(DriveTo(truck, 25));
    const float before = truck.veloKmh;
    ASSERT_TRUE(DriveTo(truck, 35, 1));
    EXPECT_GT(truck.veloKmh, before);
    EXPECT_EQ(breaks, 1);
    EXPECT_GT(Shards(), 30u);
}

TEST_F(PropsTest, GlassBearsALightKnockAndKeepsNewShardsFromAnOldClock) {
    auto& pane = Put<GlassFractureOnCollision>("Crushables/glass_pane");
    Body& cone = Put<Body>("Obstacles/cone", {0, 1, -1.5f});
    BeginRun();
    cone.SetVelocity({0, 0, 6});
    Run(1);
    EXPECT_EQ(Shards(), 0u);
    EXPECT_LT(cone.GetTransform().Position().z, 0);

    pane.Shatter({});
    Run(3);
    EndRun();
    EXPECT_EQ(Shards(), 0u);
    EXPECT_TRUE(pane.Get<Collider>()->Enabled());
    pane.Shatter({});
    Run(3);
    EXPECT_GT(Shards(), 0u);
    Run(2.2);
    EXPECT_EQ(Shards(), 0u);
}

TEST_F(PropsTest, AMowerThatIsPushedThroughGrassLeavesASwath) {
    auto& grass = Put<Grass>("Nature/tall_grass", {0, 0, 16});
    Put("Obstacles/mower", {0, 0, 6});
    TruckRoot& truck = NewTruck();
    BeginRun();
    ASSERT_TRUE(DriveTo(truck, 24));
    EXPECT_TRUE(grass.PercentageCut() > 0.2f && grass.PercentageCut() < 0.8f) << grass.PercentageCut();
    const auto shown = [&] { return int(grass.Get<MeshFilter>()->SharedMesh()->Data().indices.size() / 3); };
    EXPECT_EQ(shown(), grass.RemainingTriangleCount());

    EndRun();
    EXPECT_EQ(grass.PercentageCut(), 0);
    EXPECT_EQ(shown(), grass.RemainingTriangleCount());
}

TEST_F(PropsTest, AFlipperThrowsWhatStandsOnItOnceInACycle) {
    auto& flipper = Put<ObstacleFlipperController>("Stunts/flipper");
    TruckRoot& truck = NewTruck();
    Run(1.4);
    EXPECT_LT(truck.GetTransform().Position().y, 1.5f);
    Run(0.3);
    const float rising = truck.chassis->Velocity().y;
    EXPECT_TRUE(rising > 7 && rising < 17) << rising;

    const Quat pose = flipper.flipperObject->LocalRotation();
    const float clock = flipper.Clock();
    flipper.Reset();
    EXPECT_GT(Angle(pose, flipper.flipperObject->LocalRotation()), 30);
    flipper.PoseAt(clock + flipper.animationDuration);
    EXPECT_LT(Angle(pose, flipper.flipperObject->LocalRotation()), 0.1f);
}

TEST_F(PropsTest, WhatIsMeantToBeSmashedGivesWayAndComesBack) {
    const auto where = [](const SceneObject& prop) {
        std::vector<Vec3> corners;
        for (const MeshFilter* filter : prop.GetAll<MeshFilter>(Where::Below))
            if (filter->Get<Collider>(Where::Above))
                for (const Vec3 point : filter->SharedMesh()->Data().points)
                    corners.push_back(filter->GetTransform().PointToWorld(point));
        return corners;
    };
    const auto furthest = [](const std::vector<Vec3>& a, const std::vector<Vec3>& b) {
        float most = a.size() == b.size() ? 0 : 1;
        for (std::size_t i = 0; i < std::min(a.size(), b.size()); i++) most = std::max(most, Distance(a[i], b[i]));
        return most;
    };
    for (const std::string& name : Assets::Names("Props/Crushables/")) {
        if (!name.ends_with(".prop") || name.contains("glass")) continue;
        SceneObject& prop = Put(name.substr(6, name.size() - 11), {0, 0, 25});
        // Slow trucks may get stuck on cars, so these aren't tested.
        const bool vehicle = prop.Layer() == Layers::Index("Crushable");
        TruckRoot& truck = NewTruck();
        BeginRun();
        Run(0.5);
        const std::vector<Vec3> whole = where(prop);
        const bool passed = DriveTo(truck, 45, 7, [&] { truck.inputController->throttle = truck.veloKmh < 35; });
        EXPECT_TRUE(passed || vehicle) << name;
        EXPECT_GT(furthest(whole, where(prop)), 0.15f) << name;
        DestroyNow(&truck.GetTransform().Root().GetObject());
        Frame();  // removes the broken parts, which would otherwise lie inside the repaired car
        EndRun();
        BeginRun();
        Run(1);
        Run(0.1);
        EXPECT_LT(furthest(whole, where(prop)), 0.1f) << name;
        DestroyNow(&prop);
    }
}

TEST_F(PropsTest, APropWithoutPhysicsStandsFast) {
    auto& crate = Put<PhysicsData>("Obstacles/crate", {0, 0, 12});
    crate.enabled = false;
    crate.ApplyPropertyChanges();
    BeginRun();
    DriveTo(NewTruck(), 20, 3);
    EXPECT_EQ(crate.GetTransform().Position(), (Vec3{0, 0, 12}));
}

TEST_F(PropsTest, APieceFallsAwayOnlyAfterAHardHit) {
    SceneObject& wreck = SceneObject::Create("Wreck");
    wreck.GetTransform().SetPosition({0, 1, 15});
    wreck.Add<Body>().SetKinematic(true);
    SceneObject& door = SceneObject::Create("Door", &wreck.GetTransform());
    door.Add<BoxCollider>();
    door.Add<Body>().SetMass(50);
    door.Add<FixedJoint>();
    door.Add<FallAwayPiece>();
    Run(1);
    EXPECT_EQ(door.Get<Joint>()->Connected(), wreck.Get<Body>());
    EXPECT_NEAR(door.GetTransform().Position().y, 1, 0.05f);
    DriveTo(NewTruck(), 20, 4);
    EXPECT_FALSE(door.Get<Joint>());
}

TEST_F(PropsTest, NoScrapOfTheLastRunLiesAround) {
    SceneObject& car = Put("Crushables/sedan");
    BeginRun();
    for (DamageTarget* part : car.GetAll<DamageTarget>(Where::Below)) {
        const Vec3 at = part->Get<MeshFilter>()->SharedMesh()->Data().points[0], inwards = -Normalise(at);
        for (int i = 0; i < 5; i++) part->DeformMesh({at, inwards, inwards, inwards * 20, 1.2f});
    }
    Run(0.2);
    EXPECT_FALSE(Find::All<DamagePiece>().empty());
    RuntimeEditorPlayMode::NotifyWantsToResetPlayModeChanges();
    Run(0.1);
    EXPECT_TRUE(Find::All<DamagePiece>().empty());
}

}  // namespace game
