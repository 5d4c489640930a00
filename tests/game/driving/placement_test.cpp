#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_placement.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

using Placement = TruckTest;

// The seconds until the truck moves only as much as it does when it rocks on its springs.
double TimeToRest(const TruckRoot& truck) {
    const double from = Time::Now();
    double last = from;
    for (int frame = 0; frame < 180; frame++) {
        Loop::Step(1 / 60.0);
        if (Length(truck.chassis->Velocity()) > 0.2f) last = Time::Now();
    }
    return last - from;
}

TEST_F(Placement, ATruckThatIsSeatedRestsWithinSixteenSteps) {
    const double seconds = TimeToRest(NewTruck());
    RecordProperty("seconds", std::to_string(seconds));
    EXPECT_LE(seconds, 16 * 0.02);
}

TEST_F(Placement, ARespawnEndsAnyTumble) {
    TruckRoot& truck = NewTruck();
    truck.MoveTo({0, 4, 0}, Quat::Euler({30, 70, 140}));
    truck.chassis->SetVelocity({20, 0, 10});
    truck.chassis->SetSpin({3, 5, 1});
    Run(0.3);
    truck.Respawn({50, 3, 50}, Quat::Euler({0, 90, 0}), false);
    const double seconds = TimeToRest(truck);
    RecordProperty("seconds", std::to_string(seconds));
    EXPECT_LE(seconds, 16 * 0.02);
    EXPECT_LT(Distance(truck.GetTransform().Position(), {50, 0.8f, 50}), 0.3f);
    EXPECT_GT(truck.GetTransform().Forward().x, 0.999f);
}

// Wheels in the air never stop by themselves, so the truck could drive off when it is put on them.
TEST_F(Placement, ATruckThatLayOnItsRoofDoesNotDriveOffByItself) {
    TruckRoot& truck = NewTruck();
    truck.MoveTo({0, 2, 0}, Quat::Euler({0, 0, 180}));
    truck.inputController->throttle = 1;
    Run(3);
    truck.inputController->throttle = 0;
    Run(2);  // until the result has been shown
    truck.MoveToGround({}, {});
    truck.placement->StandStill();
    truck.SettleOnSprings();
    Run(3);
    EXPECT_LT(Length(truck.GetTransform().Position() * Vec3{1, 0, 1}), 0.3f);
}

SceneObject& PutWall(const char* layer, Vec3 at, Vec3 size) {
    SceneObject& wall = SceneObject::Create(layer);
    wall.SetLayer(Layers::Index(layer));
    wall.GetTransform().SetPosition(at);
    wall.Add<BoxCollider>().SetSize(size);
    return wall;
}

TEST_F(Placement, ARespawnKeepsATruckOnItsSideOfABarrier) {
    PutWall("Wall", {0, 3, 6}, {80, 6, 0.7f});
    TruckRoot& truck = NewTruck();
    for (const float heading : {0.f, 30.f, 90.f, 180.f})
        for (const float rise : {0.f, -35.f, -60.f}) {  // the nose lies on the barrier
            SCOPED_TRACE(std::to_string(heading) + ", " + std::to_string(rise));
            truck.MoveTo({0, 1.5f, 4}, Quat::Euler({rise, heading, 0}));
            truck.Respawn(false);
            Run(1);
            const Vec3 at = truck.GetTransform().Position();
            EXPECT_LT(at.z, 5);
            EXPECT_LT(Length(at), 12);
            EXPECT_NEAR(at.y, 0.8f, 0.3f);
        }
}

TEST_F(Placement, WhoeverHoldsTheThrottleDrivesOffAfterARespawn) {
    PutWall("Wall", {0, 3, 6}, {80, 6, 0.7f});
    PutWall("Scenery", {20, 1.5f, 0}, {2.5f, 3, 12});  // a container
    TruckRoot& truck = NewTruck();
    const auto driver = std::make_shared<Driver>();
    truck.AddController(driver);
    driver->throttle = 1;
    for (const auto& [at, heading] : {std::pair(Vec3{0, 1, 3}, 0.f), {{0, 1, 3}, 40}, {{17, 1, 1}, 90}, {{17, 1, 3}, 45}}) {
        SCOPED_TRACE(std::to_string(at.x) + ", " + std::to_string(heading));
        truck.MoveTo(at, Quat::Euler({0, heading, 0}));
        truck.Respawn(true);
        const Vec3 from = truck.GetTransform().Position();
        Run(3);
        EXPECT_GT(Distance(truck.GetTransform().Position(), from), 12);
    }
}

TEST_F(Placement, ATruckComesBackIntoTheArenaThatItWasThrownOutOf) {
    PutWall("LevelBounds", {0, 18, 10}, {80, 40, 2});
    TruckRoot& truck = NewTruck();
    truck.GetTransform().SetPosition({0, 1, 30});
    truck.Respawn(true);
    EXPECT_LT(truck.GetTransform().Position().z, 9);
}

// Places where the truck would fall over, or hang with its wheels in the air, aren't used.
TEST_F(Placement, ATruckThatHangsOnABarrierComesBackToWhereItDrove) {
    PutWall("Wall", {0, 1.2f, 8}, {80, 2.4f, 1});
    TruckRoot& truck = NewTruck();
    for (const float heading : {0.f, 60.f, 90.f}) {
        truck.MoveToGround({0, 0, 0}, {});
        truck.GetTransform().SetPose({0, 3.5f, 8}, Quat::Euler({-70, heading, 0}));
        truck.Respawn(true);
        Run(1);
        EXPECT_LT(truck.GetTransform().Position().z, 7) << heading;
        EXPECT_NEAR(truck.GetTransform().Position().y, 0.8f, 0.3f) << heading;
    }
}

TEST_F(Placement, WhereAnotherTruckStandsOneStartsBesideIt) {
    TruckRoot &first = NewTruck(), &second = NewTruck();
    first.MoveToGround({20, 0, 0}, {});
    second.MoveToGround({20, 0, 0}, {});
    const float apart = Distance(first.GetTransform().Position(), second.GetTransform().Position());
    EXPECT_GT(apart, 2.5f);
    EXPECT_LT(apart, 9);
}

// When all trucks are placed at once, another player's truck may not have left that place yet.
TEST_F(Placement, OnlyWhoeverIsPlacedAloneKeepsOffOtherPlayers) {
    TruckRoot &other = NewTruck(), &truck = NewTruck();
    other.isRemoteProxy = true;
    other.MoveToGround({20, 0, 0}, {});
    const auto apart = [&] { return Distance(other.GetTransform().Position(), truck.GetTransform().Position()); };
    truck.MoveToGround({20, 0, 0}, {});
    EXPECT_LT(apart(), 0.5f);
    truck.placement->KeepOffPlayers();
    EXPECT_GT(apart(), 2.5f);
    EXPECT_LT(apart(), 9);
}

TEST_F(Placement, NobodyComesToStandBetweenAPlayerAndTheirCamera) {
    TruckRoot &other = NewTruck(), &truck = NewTruck();
    other.isRemoteProxy = true;
    other.MoveToGround({20, 0, 0}, {});
    truck.MoveToGround({20, 0, -9}, {});
    EXPECT_FALSE(truck.placement->StepAside());  // it has enough room, so it stays
    truck.placement->KeepOffPlayers();
    EXPECT_GT(std::abs(truck.GetTransform().Position().x - 20), 3);
    truck.MoveToGround({20, 0, -2}, {});
    EXPECT_TRUE(truck.placement->StepAside());
    EXPECT_GT(std::abs(truck.GetTransform().Position().x - 20), 3);
}

TEST_F(Placement, ATruckFallsFromWhereItIsPutUnlessSomethingStandsThere) {
    PutWall("Scenery", {20, 3, 0}, {6, 6, 6});
    TruckRoot& truck = NewTruck();
    truck.placement->MoveToAir({0, 30, 0}, {});
    EXPECT_NEAR(truck.GetTransform().Position().y, 30, 0.01f);
    truck.placement->MoveToAir({20, 1.5f, 0}, {});
    EXPECT_GT(std::abs(truck.GetTransform().Position().x - 20) + std::abs(truck.GetTransform().Position().z), 4);
    EXPECT_LT(truck.GetTransform().Position().y, 1.5f);
}

TEST_F(Placement, ATruckWhoseStartLiesInAHillStandsOnThat) {
    PutWall("Ground", {20, 0, 0}, {30, 4, 30}).GetTransform().SetRotation(Quat::Euler({10, 0, 0}));
    TruckRoot& truck = NewTruck();
    truck.MoveToGround({20, 0.5f, 0}, {});
    EXPECT_LT(truck.placement->TryGetContactLift(Vec3::Up() * 3, Layers::Mask({"Ground"}))->lift, 0.1f);
}

TEST_F(Placement, ASecondHoldDoesNotForgetHowItWas) {
    TruckRoot& truck = NewTruck();
    truck.hold->HoldForPlacement();
    truck.hold->HoldForPlacement();
    truck.MoveTo({0, 5, 0}, {});
    Run(1);
    EXPECT_EQ(truck.GetTransform().Position().y, 5);
    truck.hold->ReleaseFromPlacement();
    Run(3);
    EXPECT_LT(truck.GetTransform().Position().y, 1.2f);
    EXPECT_TRUE(truck.chassis->Interpolated());
}

TEST_F(Placement, APosedChassisHangsBetweenItsAxles) {
    TruckRoot& truck = Instantiate(*Assets::Load<TruckRoot>("Chassis/chassis_Gravelmaw"), {0, 10, 0}, {});
    truck.hold->SetPosePreviewPhysicsActive(true);
    Run(2);
    const float springs = truck.cardynamics->springShare * (203120 + 222720);
    EXPECT_NEAR(truck.GetTransform().Position().y, 10 - 750 * 9.81f / springs, 0.01f);
    const Ref<ConfigurableJoint> made = truck.cBack;
    truck.hold->SetPosePreviewPhysicsActive(false);
    Frame();
    EXPECT_FALSE(made);
    EXPECT_EQ(truck.back->Frozen(), Freeze::None);
}

}  // namespace
}  // namespace game
