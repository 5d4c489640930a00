#include "engine/audio/source.h"
#include "engine/physics/joint.h"
#include "engine/scene/animation.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "game/editor/entities/markers.h"
#include "game/levels/objects/effects/firework_sound.h"
#include "game/levels/objects/figures/figures.h"
#include "game/levels/objects/generated/roof_tiling.h"
#include "game/levels/objects/generated/selective_mesh_collider.h"
#include "game/levels/objects/generated/strips.h"
#include "game/levels/objects/paths/object_movement.h"
#include "game/levels/objects/paths/path_nodes.h"
#include "game/levels/objects/scenery/living_scenery.h"
#include "game/levels/objects/tools/move_rotate.h"
#include "tests/engine/core/logged.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

class SelfMoving : public PropsTest {
protected:
    static SceneObject& At(Vec3 place, SceneObject* parent = nullptr) {
        SceneObject& object = SceneObject::Create("Point");
        object.GetTransform().SetParent(parent ? &parent->GetTransform() : nullptr, Keep::Local);
        object.GetTransform().SetPosition(place);
        return object;
    }
    static ObjectMovement& Mover(ObjectProfile profile) {  // creates an object that moves on a path straight to the north
        auto& mover = At({0, 20, 0}).Add<ObjectMovement>();
        mover.profile = profile, mover.enablePhysics = false;
        for (const float north : {0.f, 20.f, 40.f}) mover.targetPoints.emplace_back(&At({0, 20, north}).GetTransform());
        return mover;
    }
    Logged logged_{false};
};

TEST_F(SelfMoving, EachKindOfMoverEndsItsPathInItsOwnWay) {
    using enum ObjectProfile;
    for (const auto& [profile, reach, jumpsBack] :
         {std::tuple{Helicopter, 40.f, false}, {Bullet, 20.f, true}, {Rocket, 40.f, true}}) {
        ObjectMovement& mover = Mover(profile);
        mover.FindStartAndEndNodes();
        float farthest = 0, north = 0;
        bool jumped = false;
        for (int frame = 0; frame < 60 * 20; frame++) {
            Frame();
            const float before = std::exchange(north, mover.GetTransform().Position().z);
            jumped |= before - north > 10, farthest = std::max(farthest, north);
        }
        EXPECT_NEAR(farthest, reach, 5) << int(profile);
        EXPECT_EQ(jumped, jumpsBack) << int(profile);
        DestroyNow(&mover.GetObject());
    }
}

TEST_F(SelfMoving, APointActsWhenTheMoverArrives) {
    ObjectMovement& mover = Mover(ObjectProfile::Plane);
    mover.targetPoints[1]->GetObject().Add<NodeBehavior>().newSpeedValue = 3;
    Run(1);
    EXPECT_EQ(mover.maxSpeed, 251);
    Run(8);
    EXPECT_EQ(mover.currentSpeed, 3);
}

TEST_F(SelfMoving, TheBlimpVisitsAllItsCorners) {
    const Transform& ship = Put<HelicopterHover>("Buildings/blimp").GetTransform();
    std::set<std::pair<bool, bool>> corners;
    for (int second = 0; second < 110; second++) {
        Run(1);
        const Vec3 at = ship.Position();
        if (std::min(std::abs(at.x), std::abs(at.z)) > 33) corners.emplace(at.x > 0, at.z > 0);
    }
    EXPECT_EQ(corners.size(), 4u);
}

TEST_F(SelfMoving, AGateLetsATruckThroughAndRisesBehindIt) {
    SceneObject& zone = At({0, 2, 15});
    zone.GetTransform().SetLocalScale({8, 3, 2});
    zone.Add<BoxCollider>().SetTrigger(true);
    auto& gate = zone.Add<FallingGateTrigger>();
    gate.fallClip = &AnimationClip::Create("fall", {}), gate.resetClip = &AnimationClip::Create("rise", {});
    gate.animator = &zone.Add<Animator>();
    gate.animator->states = {{"rise", gate.resetClip, "", ""}, {"fall", gate.fallClip, "", ""}};
    gate.wall = &Put("Blocks/wall", {0, 0, 25});
    EXPECT_TRUE(DriveTo(NewTruck(), 35, 5));
    EXPECT_EQ(gate.animator->Current(), "fall");
    Run(5);
    EXPECT_TRUE(gate.wall->ActiveSelf() && !gate.isTriggered);
}

TEST_F(SelfMoving, EachRunHasTheWholeStorm) {
    const Transform& sky = Put<CloudsGenerator>("Effects/storm").GetTransform();
    Run(5);
    EXPECT_LT(sky.Position().z, -400);
    RuntimeEditorPlayMode::NotifyWantsToResetPlayModeChanges();
    Run(0.1);
    EXPECT_NEAR(sky.Position().z, 0, 20);
}

TEST_F(SelfMoving, AZombieWithOneGrowlUsesItAgain) {
    SceneObject& figure = At({0, 50, 0});
    auto& arms = figure.Add<ZombieArmMovement>();
    arms.armMovers = {&figure.Add<ConfigurableJoint>()};
    arms.zombieSFX = &figure.Add<AudioSource>();
    arms.zombieGrowls = {
        Put("Effects/firework").Get<FireworksParticleSoundSystem>(Where::Below, Inactive::Include)->birthSound};
    for (int swing = 0; swing < 4; swing++) {
        arms.MoveHand();
        EXPECT_EQ(bool(arms.zombieSFX->Clip()), swing % 2 == 0);
        Run(arms.zombieGrowls[0]->Length() + 0.6);
        EXPECT_EQ(arms.armMovers[0]->About(Joint::X).high, swing % 2 ? 20 : 70);
    }
}

TEST_F(SelfMoving, ARoofGetsMoreBeamsAsItGrows) {
    SceneObject& roof = At({});
    auto& tiling = roof.Add<RoofTiling>();
    tiling.childPrefab = &At({}, &roof), tiling.childPrefabZ = &At({}, &roof);
    int built = 0;
    const Subscription told = tiling.onAutoAssignData.Add([&] { built++; });
    for (const auto& [width, beams] : {std::pair{1.f, 6u}, {2.f, 8u}}) {
        roof.GetTransform().SetLocalScale({width, 1, 1});
        Run(0.1);
        EXPECT_EQ(roof.GetTransform().Children().size(), beams + 2);
        EXPECT_EQ(roof.GetTransform().Children()[2]->Position(), (Vec3{-5 * width, 0, -5}));
    }
    EXPECT_EQ(built, 2);

    // A level from a stranger can contain any numbers.
    std::size_t beams = 0;
    for (int i = 0; i < 3; i++) {
        SceneObject& endless = At({});
        auto& other = endless.Add<RoofTiling>();
        other.childPrefab = &At({}, &endless), other.childPrefabZ = &At({}, &endless), other.lightPrefab = &At({}, &endless);
        other.hasLights = true;
        endless.GetTransform().SetLocalScale({20'000, 1, 20'000});
        Run(0.1);
        beams += endless.GetTransform().Children().size();
    }
    EXPECT_GT(beams, 1000u);
    EXPECT_LT(beams, 20'010u);
}

TEST_F(SelfMoving, ARoadFollowsItsPointsAndSkipsAMissingOne) {
    auto& road = At({}).Add<SplineGenerator>();
    road.splineMesh = &At({5, 5, 5});
    road.controlPoints = {&At({}), nullptr, &At({0, 0, 30})};
    for (const float north : {30.f, 50.f}) {
        road.controlPoints[2]->GetTransform().SetPosition({0, 0, north});
        Run(0.1);
        const auto& points = road.splineMesh->Get<MeshFilter>()->SharedMesh()->Data().points;
        ASSERT_EQ(points.size(), 42u);
        EXPECT_EQ(points[20], (Vec3{2, 0, north}));
        EXPECT_EQ(points[41], points[1]);
    }
}

TEST_F(SelfMoving, OnlyChosenTrianglesAreSolid) {
    auto& selective = Put("Blocks/wedge").Add<SelectiveMeshCollider>();
    selective.InitializeTriangleArray();
    selective.excludedTriangles.flip(), selective.excludedTriangles.back() = false;
    selective.GenerateColliderMesh();
    const MeshData &shown = selective.Get<MeshFilter>()->SharedMesh()->Data(),
                   &solid = selective.Get<MeshCollider>()->SharedMesh()->Data();
    ASSERT_EQ(solid.points.size(), 3u);
    EXPECT_EQ(solid.points[solid.indices.back()], shown.points[shown.indices.back()]);
}

TEST_F(SelfMoving, ABodyFloatsWhileItIsInTheHandles) {
    for (int time = 0; time < 2; time++) {
        auto& holder = At({0, 50, 0}).Add<ScreenshotExclude>();
        Body& body = holder.GetObject().Add<Body>();
        body.SetMass(70);
        const Task<> held = MoveRotateObject::SelectRigidbody(&holder);
        Run(1);
        EXPECT_NEAR(body.GetTransform().Position().y, 50, 0.1);
        ASSERT_EQ(Find::All<MoveRotateObject>().size(), 1u);
        Find::First<MoveRotateObject>()->OnClose();
        Run(0.1);
        EXPECT_TRUE(held.Done() && body.Mass() == 70 && body.UsesGravity());
    }
}

}  // namespace game
