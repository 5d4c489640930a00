#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/cameras/low_edge.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_hold.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

// Runs each test at several frame rates.
class ChaseCamera : public TruckTest, public testing::WithParamInterface<int> {
protected:
    ChaseCamera() {
        SettingsGame::CreateCameras(truck_, std::span<const Vec3>(), false);
        truck_.cameras->ChangeCamera(0, false);
    }

    static void Block(const char* layer, Vec3 centre, Vec3 size, Vec3 angles = {}, Transform* parent = nullptr) {
        SceneObject& block = SceneObject::Create("Block", parent);
        block.SetLayer(Layers::Index(layer));
        block.GetTransform().SetPose(centre, Quat::Euler(angles));
        block.Add<BoxCollider>().SetSize(size);
    }
    static const Transform& Eye() { return Generator::Cameras::CurrentRenderCamera()->GetTransform(); }

    // Runs frames, and calls `look` after each. It can take the seconds since the start as a parameter.
    template <class F> void Watch(double seconds, F look) const {
        const double start = Time::Now();
        for (int frame = 0; frame < seconds * GetParam() && !HasFailure(); frame++) {
            Loop::Step(1.0 / GetParam());
            if constexpr (std::invocable<F, float>) look(float(Time::Now() - start));
            else look();
        }
    }

    // From now on the test itself moves the truck, which has rested for a second.
    void TakeTruck() const {
        truck_.replayDriven = true;
        truck_.hold->HoldForPlacement();
        truck_.MoveTo({0, 0.95f, 0}, {});
        Watch(1, [] {});
    }

    // Checks that nothing solid is inside the camera's near plane, or between the camera and the truck. `nearest`: the least
    // distance to the truck's middle.
    void ExpectClearView(float nearest = 0) const {
        const Filter solid{.layers = CameraBase::BlockerMask() | Layers::Mask({"WheelRaycastable"})};
        const Vec3 eye = Eye().Position(), way = truck_.GetTransform().Position() - eye;
        Collider* found[1];
        EXPECT_TRUE(Physics::Overlap(Volume::Ball(eye, 0.3f), found, solid).empty()) << "at " << Time::Now();
        EXPECT_FALSE(Physics::Raycast({eye, way}, Length(way), solid)) << "at " << Time::Now();
        EXPECT_GT(Length(way), nearest) << "at " << Time::Now();
    }

    // The share of the truck's box that is inside the picture.
    float InPicture() const {
        int seen = 0;
        for (int corner = 0; corner < 8; corner++) {
            const Vec3 side{corner & 1 ? 1.f : -1.f, corner & 2 ? 1.f : -1.f, corner & 4 ? 1.f : -1.f};
            const Vec3 at = Generator::Cameras::CurrentRenderCamera()->ToView(
                truck_.GetTransform().PointToWorld(Vec3{0, 0.75f, -0.1f} + Vec3{1.6f, 1.4f, 2.7f} * side));
            seen += at.z > 0 && Rect{0, 0, 1, 1}.Contains({at.x, at.y});
        }
        return float(seen) / 8;
    }

    TruckRoot& truck_ = NewTruck();
};

// Shaking means that the speed changes back and forth. If the steps of physics were visible, the speed would jump by as much
// as the truck's own.
TEST_P(ChaseCamera, NeverShakes) {
    truck_.inputController->throttle = 1;
    Watch(1, [] {});
    Vec3 place = Eye().Position(), velocity;
    Quat turn = Eye().Rotation();
    float turning = 0, worstJolt = 0, worstTwitch = 0;
    int frame = 0;
    Watch(5, [&] {
        truck_.inputController->steering = Time::Now() > 3 ? 0.15f : 0;
        const Vec3 now = (Eye().Position() - std::exchange(place, Eye().Position())) * float(GetParam());
        const float turns = Distance(Eye().Forward(), std::exchange(turn, Eye().Rotation()) * Vec3::Forward()) / kRadians *
                            float(GetParam());
        if (frame++ > 0)
            worstJolt = std::max(worstJolt, Distance(now, velocity)),
            worstTwitch = std::max(worstTwitch, std::abs(turns - turning));
        velocity = now, turning = turns;
    });
    RecordProperty("jolt", std::to_string(worstJolt));
    RecordProperty("twitch", std::to_string(worstTwitch));
    EXPECT_GT(Length(velocity), 15);
    EXPECT_LT(worstJolt, 1.5f);  // the largest change of speed between two frames, in m/s
    EXPECT_LT(worstTwitch, 8);   // the largest change of rotation, in degrees a second
}

TEST_P(ChaseCamera, StaysOutOfWallsWhenTheTruckTurnsBetweenThem) {
    for (const float x : {-7.f, 7.f}) Block("Wall", {x, 5, 0}, {0.4f, 10, 400});
    Block("Wall", {0, 5, -4}, {14, 10, 0.4f});
    truck_.inputController->throttle = 0.6f;
    Watch(1, [&] { ExpectClearView(4); });
    truck_.inputController->steering = truck_.inputController->throttle = 1;
    Watch(5, [&] { ExpectClearView(4); });
}

TEST_P(ChaseCamera, StaysAboveARampAndBelowABridge) {
    Block("Ground", {0, 0, 30}, {20, 8, 8}, {45, 0, 0});
    Block("Ground", {0, 0, 24}, {20, 4, 16}, {-18, 0, 0});
    Block("Scenery", {0, 5, 8}, {20, 0.5f, 6});
    truck_.inputController->throttle = 1;
    Watch(6, [&] { ExpectClearView(); });
    EXPECT_GT(truck_.GetTransform().Position().z, 40);
}

TEST_P(ChaseCamera, StaysOutOfAWallBehindATruckThatLiesLow) {
    Block("Wall", {0, 5, -4}, {14, 10, 0.4f});
    truck_.replayDriven = true;
    truck_.hold->HoldForPlacement();
    truck_.MoveTo({0, 0.4f, 10}, {});  // the truck lies as low as without its wheels
    Watch(1, [] {});
    Watch(2, [&] {
        truck_.MoveTo(MoveTowards(truck_.GetTransform().Position(), {0, 0.4f, 0}, 6 * Time::Delta()), {});
        ExpectClearView();
    });
}

TEST_P(ChaseCamera, SeesTheTruckThatHasBackedIntoContainers) {
    for (const float y : {1.2f, 3.8f}) Block("WheelRaycastable", {0, y, -9}, {6, 2.6f, 2.45f}, {0, 4, 0});
    truck_.inputController->braking = 1;
    Watch(5, [&] { ExpectClearView(4); });
}

// While the truck bumps against the containers, the camera must not jump, or hang above the roof.
TEST_P(ChaseCamera, StaysBehindATruckThatBumpsAgainstContainers) {
    constexpr float kNear = 3.5f, kFastest = 25;  // metres beside the truck; m/s
    for (const int high : {1, 2}) {
        truck_.MoveTo({0, 0.95f, 0}, {});
        Block("WheelRaycastable", {0, 2.6f * float(high) - 1.3f, -9}, {6, 2.6f, 2.45f});
        Watch(2, [] {});
        Vec3 before = Eye().Position();
        Watch(5, [&] {
            truck_.inputController->braking = std::fmod(Time::Now(), 0.8) < 0.5 ? 1 : 0;
            const Vec3 eye = Eye().Position(), way = truck_.GetTransform().Position() - eye;
            EXPECT_GT(Length(way * Vec3{1, 0, 1}), kNear) << high << " high, at " << Time::Now();
            EXPECT_LT(Distance(eye, std::exchange(before, eye)), kFastest / float(GetParam()))
                << high << " high, at " << Time::Now();
        });
        truck_.inputController->braking = 0;
    }
}

TEST_P(ChaseCamera, StaysNearATruckThatBacksUpAgainstContainers) {
    for (const float y : {1.3f, 3.9f}) Block("WheelRaycastable", {0, y, -9}, {6, 2.6f, 2.45f});
    TakeTruck();
    Watch(5, [&](float t) {
        truck_.MoveTo({0, 0.95f, -std::min(4 * t, 4.8f)}, {});
        EXPECT_LT(Eye().Position().y, 13);
    });
}

TEST_P(ChaseCamera, StaysUnderARoofBeforeAContainer) {
    Block("Wall", {0, 5.5f, 0}, {60, 0.6f, 60});
    Block("WheelRaycastable", {0, 1.3f, -8}, {6, 2.6f, 2.45f});
    Watch(2, [&] { EXPECT_LT(Eye().Position().y, 5); });
}

TEST_P(ChaseCamera, KeepsItsDistanceFromATruckThatClimbsContainersWithItsTail) {
    constexpr float kFastest = 30, kNear = 7;  // m/s; metres
    for (const float y : {1.2f, 3.8f}) Block("WheelRaycastable", {0, y, -9}, {6, 2.6f, 2.45f});
    TakeTruck();
    Vec3 before = Eye().Position();
    Watch(4, [&](float t) {
        const float climbs = Clamp01((t - 1) / 1.2f);  // rises from the ground until it stands on its rear wheels
        truck_.MoveTo({0, Lerp(0.95f, 3, climbs), Lerp(-5 * Clamp01(t), -6.9f, climbs)}, Quat::Euler({90 * climbs, 0, 0}));
        EXPECT_LT(Distance(std::exchange(before, Eye().Position()), Eye().Position()), kFastest / float(GetParam())) << t;
        EXPECT_GT(Distance(Eye().Position(), truck_.GetTransform().Position()), kNear) << t;
    });
}

// The truck turns, so a container beside the camera, or something far higher, comes between the two.
TEST_P(ChaseCamera, ComesInGentlyRoundACorner) {
    // The fastest speeds of the camera and the truck in m/s, and of the turn in degrees a second.
    constexpr float kFastest = 40, kSpeed = 3, kTurn = 150;
    constexpr float kJump = 0.6f;  // metres
    for (const float high : {2.6f, 12.f}) {
        SceneObject& block = SceneObject::Create("Block");
        block.SetLayer(Layers::Index("WheelRaycastable"));
        block.GetTransform().SetPosition({-4, high / 2, -2});
        block.Add<BoxCollider>().SetSize({2.45f, high, 6});
        TakeTruck();
        Vec3 before = Eye().Position(), place{0, 0.95f, 0};
        Watch(3, [&](float t) {
            const Quat turn = Quat::Euler({0, std::min(kTurn * t, 120.f), 0});
            place += turn * Vec3::Forward() * (kSpeed * Time::Delta());
            truck_.MoveTo(place, turn);
            EXPECT_LT(Distance(std::exchange(before, Eye().Position()), Eye().Position()),
                      kJump + kFastest / float(GetParam()))
                << high << " m high, after " << t;
        });
        DestroyNow(&block);
    }
}

// The jump to another place doesn't count as a turn, which would take the camera into the walls there.
TEST_P(ChaseCamera, StandsWhereItLikesBehindATruckThatWasPutElsewhere) {
    TakeTruck();
    const float usual = Distance(Eye().Position(), truck_.GetTransform().Position());
    Block("Wall", {100, 6, 5}, {30, 12, 1});
    Block("Wall", {95, 6, 0}, {1, 12, 30});
    Block("Wall", {100, 6, -5}, {30, 12, 1});
    truck_.MoveTo({100, 0.95f, 0}, Quat::Euler({0, -90, 0}));
    Watch(0.5, [&] { EXPECT_GT(Distance(Eye().Position(), truck_.GetTransform().Position()), 0.9f * usual); });
}

// A racer who has slid off sideways must see the lane at once.
TEST_P(ChaseCamera, StandsBehindATruckThatWasPutBackOntoTheLane) {
    TakeTruck();
    truck_.MoveTo({4, 0.95f, 0}, Quat::Euler({0, 100, 0}));
    Watch(0.1, [] {});
    EXPECT_NEAR(DeltaAngle(100, Eye().EulerAngles().y), 0, 5);
}

TEST_P(ChaseCamera, KeepsItsDistanceFromATruckThatBacksUpEvenIfItLagsBehind) {
    truck_.cameras->ChangeCamera(2, false);
    Watch(1, [] {});
    const float usual = Distance(Eye().Position(), truck_.GetTransform().Position());
    truck_.inputController->braking = 1;
    Watch(2, [&] { EXPECT_GT(Distance(Eye().Position(), truck_.GetTransform().Position()), usual - 0.5f) << Time::Now(); });
}

TEST_P(ChaseCamera, LooksOverTheBarrierOfAnArenaFromOutsideButNotFromTheStands) {
    constexpr float kEdge = -8, kStands = -11;
    SceneObject& edge = SceneObject::Create("Edge");
    const float barrier = edge.Add<LowEdge>().height;
    Block("Wall", {0, 3, kEdge}, {60, 6, 0.4f}, {}, &edge.GetTransform());
    Block("LevelBounds", {0, 20, kEdge - 1.5f}, {60, 40, 2}, {}, &edge.GetTransform());
    Block("NoClip", {0, 20, kStands - 1}, {60, 40, 2});
    truck_.inputController->braking = 1;
    Watch(4, [&] {
        const Vec3 eye = Eye().Position(), way = truck_.GetTransform().Position() - eye;
        EXPECT_GT(eye.z, kStands) << "at " << Time::Now();
        if (eye.z < kEdge) EXPECT_GT(eye.y + way.y * (kEdge - eye.z) / way.z, barrier) << "at " << Time::Now();
    });
    EXPECT_LT(Eye().Position().z, kEdge - 1);
    EXPECT_GE(InPicture(), 0.75f);
}

// The truck jumps over a ramp, and turns over in the air.
TEST_P(ChaseCamera, ShowsAllOfATruckInTheAir) {
    TakeTruck();
    constexpr float kUp = 15, kOn = 20;  // m/s upwards and forwards
    Watch(3, [&](float t) {
        truck_.MoveTo({0, 0.95f + kUp * t - 4.9f * t * t, kOn * t}, Quat::Euler({std::max(t - 0.5f, 0.f) * -130, 0, 0}));
        EXPECT_GE(InPicture(), 0.75f) << "after " << t;
    });
}

// The truck spins as after a bad landing, and then drives off to the side.
TEST_P(ChaseCamera, StaysTheSameWayRoundUntilTheTruckDrivesOn) {
    constexpr float kSpeed = 12, kSpin = 400, kFastest = 160;  // m/s; degrees a second, of the truck and of the picture
    TakeTruck();
    Vec3 place{0, 0.95f, 0}, before = Eye().Forward();
    const auto yaw = [] { return DeltaAngle(0, Eye().EulerAngles().y); };
    Watch(5, [&](float t) {
        const bool spins = t < 2;
        place += (spins ? Vec3::Forward() : Vec3::Right()) * (kSpeed * Time::Delta());
        truck_.MoveTo(place, Quat::Euler({0, spins ? kSpin * t : 90, 0}));
        EXPECT_LT(Angle(std::exchange(before, Eye().Forward()), Eye().Forward()), kFastest * Time::Delta()) << "after " << t;
        if (spins) EXPECT_LT(std::abs(yaw()), 25) << "after " << t;
    });
    EXPECT_NEAR(yaw(), 90, 10);
}

INSTANTIATE_TEST_SUITE_P(Rates, ChaseCamera, testing::Values(20, 30, 60, 144, 240), testing::PrintToStringParamName());

}  // namespace
}  // namespace game
