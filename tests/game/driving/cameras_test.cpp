#include "game/driving/factory/cameras.h"
#include "engine/audio/source.h"
#include "engine/input/device.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "game/driving/cameras/camera_follow.h"
#include "game/driving/cameras/camera_look_at.h"
#include "game/driving/cameras/camera_pivot.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/cameras/camera_smooth_look.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/cameras/outlook.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;
using game::Generator::Cameras;

namespace game {

class CamerasTest : public TruckTest {
protected:
    static Transform& Thing(Vec3 at = {}) {
        Transform& thing = SceneObject::Create("Thing").GetTransform();
        thing.SetPosition(at);
        return thing;
    }
    static std::vector<std::string> On() {  // the cameras whose picture is shown
        std::vector<std::string> names;
        for (CameraBase* camera : Find::All<CameraBase>())
            if (camera->Get<Camera>() && camera->Shown()) names.push_back(camera->displayName);
        return names;
    }
    using Names = std::vector<std::string>;
};

TEST_F(CamerasTest, ANameHasOneCameraAndOneCameraIsOn) {
    Transform &mode = Thing(), &other = Thing();
    Ref<CameraStatic> first = &Cameras::CreateStatic("Pan", mode, nullptr, 60, true);
    Cameras::CreateStatic("End", other, nullptr, 60, false);
    EXPECT_TRUE(On().empty());

    ASSERT_TRUE(Cameras::EnableCamera("Pan"));
    Transform* const ahead = Cameras::EnableCamera("End");
    EXPECT_EQ(On(), Names{"End"});
    EXPECT_TRUE(Near(ahead->Position(), {0, 0, 25}));
    EXPECT_EQ(Cameras::EnableCamera("End"), ahead);
    EXPECT_FALSE(Cameras::EnableCamera("Versus"));
    EXPECT_EQ(On(), Names{"End"});

    CameraStatic& second = Cameras::CreateStatic("Pan", mode, nullptr, 60, true);
    EXPECT_TRUE(first.IsDestroyed());
    EXPECT_EQ(Cameras::Find("Pan"), &second);

    Cameras::ClearAllFromOwner(other);
    EXPECT_FALSE(Cameras::Find("End") || Cameras::CurrentRenderCamera());
    EXPECT_TRUE(Cameras::Find("Pan"));
}

TEST_F(CamerasTest, NobodySeesFartherThanALevelAllows) {
    Transform& mode = Thing();
    const CameraStatic& before = Cameras::CreateStatic("Pan", mode, nullptr, 60, true);
    const float usual = before.selectedCamera->Far();
    Cameras::SetViewDistance(300);
    const CameraStatic& after = Cameras::CreateStatic("End", mode, nullptr, 60, true);
    for (const CameraStatic* camera : {&before, &after}) {
        EXPECT_EQ(camera->selectedCamera->Far(), 300);
        EXPECT_EQ(camera->selectedCamera->CullDistances()[std::size_t(Layers::Index("SceneryMedium"))], 180);
    }
    Cameras::SetViewDistance(0);
    EXPECT_EQ(before.selectedCamera->Far(), usual);
}

TEST_F(CamerasTest, WithoutPlacesForTelevisionThereIsNone) {
    TruckRoot& truck = NewTruck();
    SettingsGame::CreateCameras(truck, std::span<const Vec3>(), false);
    EXPECT_EQ(truck.cameras->CameraAngles(),
              (Names{"Follow", "Follow Futher", "Follow Lerped", "FollowCockpit", "FollowBonnet", "Auto Rotate"}));
}

TEST_F(CamerasTest, ADriverStepsThroughTheCamerasOfHisTruck) {
    TruckRoot& truck = NewTruck();
    const Vec3 places[] = {{30, 5, 0}, {-30, 5, 40}};
    SettingsGame::CreateCameras(truck, places, true);
    const Names own{"Follow",      "Follow Futher", "Follow Lerped", "FollowCockpit", "FollowBonnet",
                    "TV Camera 1", "TV Camera 2",   "TV Cameras",    "Auto Rotate"};
    EXPECT_EQ(truck.cameras->CameraAngles(), own);

    truck.cameras->ChangeCamera(0, false);
    const Names seen{"Follow Futher", "Follow Lerped", "FollowCockpit", "FollowBonnet",
                     "TV Camera 1",   "Auto Rotate",   "Follow"};
    for (const std::string& name : seen) {  // the director chooses the nearest camera
        truck.cameras->NextCamera(true, false);
        Run(0.1);
        EXPECT_EQ(On(), Names{name});
        std::vector<Camera*> withEars;
        for (const AudioListener* ears : Find::All<AudioListener>())
            if (ears->Enabled()) withEars.push_back(ears->Get<Camera>(Where::Above));
        EXPECT_EQ(withEars, std::vector{Cameras::CurrentRenderCamera()}) << name;
        const Vec3 view = Cameras::CurrentRenderCamera()->ToView(truck.GetTransform().Position());
        if (name != "FollowCockpit" && name != "FollowBonnet")
            EXPECT_TRUE(view.z > 0 && std::abs(view.x - 0.5f) < 0.2f && std::abs(view.y - 0.5f) < 0.3f) << name;
    }
    truck.cameras->ChangeCamera(100, false);
    EXPECT_EQ(On(), Names{"Auto Rotate"});
}

TEST_F(CamerasTest, CamerasSitOnPivotsEvenInactiveOnes) {
    TruckRoot& truck = NewTruck();
    EXPECT_EQ(&SettingsGame::GetTruckCameraPivot(truck, "FollowCockpit"), &truck.chassis->GetTransform());
    SceneObject& pivot = SceneObject::Create("CockpitPivot", &truck.GetTransform());
    pivot.Add<CameraPivot>();
    pivot.SetActive(false);
    EXPECT_EQ(&SettingsGame::GetTruckCameraPivot(truck, "FollowCockpit"), &pivot.GetTransform());
    EXPECT_FALSE(SettingsGame::FindCameraPivotInHierarchy(truck, "FollowBonnet"));
}

TEST_F(CamerasTest, TheDirectorCutsOnlyWhenItMakesADifference) {
    Transform& target = Thing({0, 1, 0});
    Cameras::CreateLookAt("Left", target, target, 1, {-10, 1, 0}, false);
    Cameras::CreateLookAt("Right", target, target, 1, {10, 1, 0}, false);
    Cameras::CreateLookAt("Elsewhere", target, target, 2, {0, 1, 0}, false);
    Cameras::CreateLookAtGroup("TV", target, target, 1, true).minimumCameraDistance = 2;
    Cameras::EnableCamera("TV");
    EXPECT_EQ(On(), Names{"Left"});  // the first of several equally good cameras
    struct {
        float x;
        const char* on;
    } const steps[] = {{0.9f, "Left"}, {1.1f, "Right"}, {-0.9f, "Right"}, {-1.1f, "Left"}};
    for (const auto& [x, on] : steps) {
        target.SetPosition({x, 1, 0});
        Run(2.1);
        EXPECT_EQ(On(), Names{on}) << x;
    }
    Cameras::DisableCamera("TV");
    Run(2);
    EXPECT_TRUE(On().empty());
}

TEST_F(CamerasTest, TheDirectorCutsToWhoeverSeesTheTarget) {
    Transform& target = Thing({0, 1, 0});
    Cameras::CreateLookAt("Near", target, target, 1, {-10, 3, 0}, false);
    Cameras::CreateLookAt("Far", target, target, 1, {40, 3, 0}, false);
    CameraLookAt& rover = Cameras::CreateLookAt("Rover", target, target, 1, {-1, 3, 0}, false);
    rover.roves = true;
    Cameras::CreateLookAtGroup("TV", target, target, 1, true);
    Cameras::EnableCamera("TV");
    EXPECT_EQ(On(), Names{"Near"});

    Transform& stand = Thing({-6, 3, 0});
    stand.GetObject().SetLayer(Layers::Index("Scenery"));
    stand.GetObject().Add<BoxCollider>().SetSize({1, 6, 8});
    Run(2.1);
    EXPECT_EQ(On(), Names{"Far"});

    Thing({20, 3, 0}).GetObject().Add<BoxCollider>().SetSize({1, 6, 8});  // hides the truck from both cameras
    Run(2.1);
    EXPECT_EQ(On(), Names{"Rover"});
    EXPECT_EQ(Outlook(target).From(rover.GetTransform().Position()), 1);
}

// For example when a truck pushes a parked car towards the camera.
TEST_F(CamerasTest, CamerasStepAsideFromWhatIsPushedThroughThem) {
    Transform& truck = Thing({0, 1, 0});
    Cameras::CreateLookAt("TV", truck, truck, 1, {-12, 2, 0}, false);
    CameraRotate& round = Cameras::CreateRotate("Round", truck, truck, false);
    round.autoRotate = false, round.staysBeforeWalls = true, round.distance = 12;
    round.TurnToFreeSide();  // as if the player had chosen this side
    for (const char* name : {"TV", "Round"}) {
        Cameras::EnableCamera(name);
        Run(0.5);
        const Transform& camera = Cameras::CurrentRenderCamera()->GetTransform();
        const Vec3 stand = camera.Position(), along = Normalise(Cross(Vec3::Up(), stand - truck.Position()));
        Transform& car = Thing();
        car.LookAt(along);
        car.GetObject().Add<BoxCollider>().SetSize({2, 2, 4});
        float longest = 0;
        for (float way = -5; way < 5; way += 0.1f) {
            const Vec3 before = camera.Position();
            car.SetPosition(stand + along * way);
            Frame();
            Collider* one[1];
            EXPECT_TRUE(Physics::Overlap(Volume::Ball(camera.Position(), 0.1f), one).empty()) << name << " " << way;
            longest = std::max(longest, Distance(before, camera.Position()));
        }
        EXPECT_LT(longest, 0.5f) << name;
        Run(4);
        EXPECT_TRUE(Near(camera.Position(), stand)) << name;
    }
}

TEST_F(CamerasTest, OneThatIsTurnedSlowlyKeepsItsDistanceUntilAWallIsInTheWay) {
    // The camera's rotation in degrees a second; the direction of the wall in degrees.
    constexpr float kTurns = 40, kWall = 60;
    Transform& truck = Thing({0, 1, 0});
    CameraRotate& round = Cameras::CreateRotate("Round", truck, truck, false);
    round.autoRotate = false, round.staysBeforeWalls = true, round.distance = 12;
    round.TurnToFreeSide();  // as if the player had chosen this side
    Cameras::EnableCamera("Round");
    Run(0.5);
    const auto away = [&] { return Distance(round.GetTransform().Position(), truck.Position()); };
    const float usual = away(), from = round.x;
    SceneObject& wall = Thing(Quat::Euler({0, from + kWall, 0}) * Vec3{0, 0, -8}).GetObject();
    wall.SetLayer(Layers::Index("Wall"));
    wall.Add<BoxCollider>().SetSize({2, 12, 2});
    for (float turned = 0; turned < kWall - 20; turned += kTurns / 60) {
        round.x = from + turned;
        Frame();
        ASSERT_NEAR(away(), usual, 0.1f) << turned;
    }
}

TEST_F(CamerasTest, TracksideCamerasAimAheadOfATruckAlsoWhileItSpins) {
    Transform& truck = Thing();
    Body& body = truck.GetObject().Add<Body>();
    CameraLookAt& camera = Cameras::CreateLookAt("TV", truck, truck, 1, {0, 0, -20}, false);
    camera.trackRigidbody = &body;
    camera.trackingLead = 0.25f;
    for (const float yaw : {90.f, 0.f, 210.f}) {
        truck.SetRotation(Quat::Euler({0, yaw, 0}));
        body.SetVelocity({20, 0, 0});
        EXPECT_TRUE(Near(camera.GetRotation() * Vec3::Forward(), Normalise(Vec3{5, 0, 20}))) << yaw;
    }
}

TEST_F(CamerasTest, ACameraThatFliesAlongHasTheTruckInTheMiddle) {
    constexpr float kSpeed = 25;
    Transform& truck = Thing({0, 2, 0});
    Body& body = truck.GetObject().Add<Body>();
    body.SetUsesGravity(false);
    CameraLookAt& camera = Cameras::CreateLookAt("Rover", truck, truck, 1, {}, false);
    camera.roves = true;
    camera.fieldOfViewStart = 40, camera.fieldOfViewEnd = 50;
    camera.damping = 4, camera.trackingLead = 0.25f;
    camera.trackRigidbody = &body;
    Cameras::EnableCamera("Rover");
    body.SetVelocity({0, 0, kSpeed});
    camera.Begin({1, {0, 6, 13}});  // in front of the truck, looking back at it
    for (int frame = 0; frame < 120; frame++) {
        Frame();
        const Vec3 seen = camera.selectedCamera->ToView(truck.Position());
        EXPECT_NEAR(seen.y, 0.5f, 0.1f) << frame;
    }
    EXPECT_GT(truck.Position().z, kSpeed);
}

TEST_F(CamerasTest, TracksideCamerasZoomOutForWhatIsNear) {
    Transform& target = Thing();
    CameraLookAt& camera = Cameras::CreateLookAt("TV", target, target, 1, {}, false);
    camera.fieldOfViewStart = 20;
    camera.fieldOfViewEnd = 50;
    for (const Vec2 away : {Vec2{0, 50}, {0.5f, 25}, {0.6f, 20}, {80, 20}}) {
        target.SetPosition({0, 0, away.x});
        EXPECT_NEAR(camera.GetFov(), away.y, 0.01f) << away.x;
    }
}

TEST_F(CamerasTest, AFixedCameraCanCopyOnlySomeAngles) {
    Transform& thing = Thing({1, 2, 3});
    CameraStatic& camera = Cameras::CreateStatic("Pan", thing, nullptr, 60, true);
    camera.GetTransform().SetEulerAngles({20, 30, 0});
    camera.Init();
    camera.parent = &thing;
    camera.position = {0, 5, 0};
    camera.lockAxis = {1, 0, 1};
    thing.SetEulerAngles({40, 90, 10});
    Cameras::EnableCamera("Pan");
    Frame();
    EXPECT_TRUE(Near(camera.GetTransform().Position(), {1, 7, 3}));
    EXPECT_LT(Angle(camera.GetTransform().Rotation(), Quat::Euler({20, 90, 0})), 0.1f);
}

// For example when a player has finished, and watches somebody else.
TEST_F(CamerasTest, ATruckTurnsOnlyItsOwnCamerasToItself) {
    Transform &own = Thing(), &other = Thing({0, 0, 50});
    const auto follow = [](std::string name, Transform& truck) -> CameraFollow& {
        return Cameras::CreateFollow(std::move(name), truck, truck.GetObject().Add<Body>(), true);
    };
    const CameraFollow &behindOwn = follow("Own", own), &behindOther = follow("Other", other);
    Transform& pivot = Thing({0, 1, 0});
    Cameras::SetFollow(own, true, pivot, 0);
    EXPECT_EQ(behindOwn.target.Get(), &pivot);
    EXPECT_EQ(behindOther.target.Get(), &other);
}

TEST_F(CamerasTest, AFramingCameraKeepsOneThingBeforeAnother) {
    Transform &far = Thing({0, 0, 50}), &near = Thing();
    Body& body = near.GetObject().Add<Body>();
    body.SetKinematic(true);
    Cameras::CreateLookFrame("Versus 1", near, far, near, body, true).distance = 10;
    Cameras::EnableCamera("Versus 1");
    Run(6);
    const Transform& camera = Cameras::CurrentRenderCamera()->GetTransform();
    EXPECT_LT(Distance(camera.Position(), {0, 5, -10}), 0.1f);
    for (const Transform* thing : {&near, &far}) {
        const Vec3 view = Cameras::CurrentRenderCamera()->ToView(thing->Position());
        EXPECT_TRUE(view.z > 0 && std::abs(view.x - 0.5f) < 0.01f && std::abs(view.y - 0.5f) < 0.4f) << view.y;
    }
}

TEST_F(CamerasTest, AnOrbitShowsAPartFromItsBestSide) {
    Transform& whole = Thing({0, 20, 0});
    CameraRotate& orbit = Cameras::CreateRotate("Orbit", whole, whole, true);
    TruckUpgrade& part = Thing({3, 20, 0}).GetObject().Add<TruckUpgrade>();
    part.upgradeType = UpgradeType::Suspension;
    orbit.ChangeMode(CameraRotateState::Zoom, &part);
    EXPECT_EQ(orbit.target.Get(), &part.GetTransform());
    EXPECT_EQ((Vec3{orbit.x, orbit.y, orbit.distance}), (Vec3{18, 20, 1.5f}));
    orbit.x = 90;
    orbit.ChangeMode(CameraRotateState::Zoom, &part);
    EXPECT_EQ(orbit.x, 90) << "the player's turn stays";
    orbit.ChangeMode(CameraRotateState::Orbit, nullptr);
    EXPECT_EQ(orbit.distance, orbit.defaultDistance);
}

TEST_F(CamerasTest, AnOrbitGlidesTheShortWayFollowsAFingerAndStaysAboveGround) {
    Transform &near = Thing({0, 2, 0}), &far = Thing({0, 2, 50});
    CameraRotate& camera = Cameras::CreateRotate("Orbit", near, near, true);
    camera.autoRotate = false;
    Cameras::EnableCamera("Orbit");
    camera.SetAngle(350, 10);
    camera.ChangeTargetMode(true, far, 10, 10, 5, false);
    for (int frame = 0; frame < 30; frame++) {
        Frame();
        EXPECT_LT(std::abs(DeltaAngle(camera.GetTransform().EulerAngles().y, 0)), 10.1f);
    }
    EXPECT_NEAR(Distance(camera.GetTransform().Position(), far.Position()), 5, 0.01f);

    const auto touch = Touchscreen::Add("Finger");
    for (int step = 0; step <= 10; step++) {
        touch->Queue(
            {.id = 1, .position = {300 + 10.f * float(step), 200}, .phase = step ? TouchPhase::Moved : TouchPhase::Began});
        Frame();
    }
    touch->Queue({.id = 1, .position = {400, 200}, .phase = TouchPhase::Ended});
    const float dragged = camera.x;
    EXPECT_GT(dragged, 10.5f);
    Run(2);
    EXPECT_GT(camera.x, dragged);  // the camera continues to turn, and slows down
    EXPECT_EQ(camera.xFriction, 0);

    camera.yMinLimit = -80;
    camera.SetAngle(0, -60);
    EXPECT_GE(camera.GetTransform().Position().y, 0.49f);
    EXPECT_GT(camera.y, -20);
}

}  // namespace game
