#include <algorithm>
#include <random>

#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/physics/world.h"
#include "fixture.h"

namespace engine {
namespace {

using BodyTest = PhysicsTest;

TEST_F(BodyTest, FallsAndComesToRestOnTheGround) {
    MakeGround();
    Body& box = MakeBoxBody({0.3f, 2, 0.2f}, {1, 1, 1}, 10);
    Run(0.5);
    EXPECT_NEAR(box.Velocity().y, -9.81f * 0.5f, 0.01f);
    Run(3);
    EXPECT_TRUE(box.Asleep());
    EXPECT_NEAR(box.GetTransform().Position().y, 0.5f, 0.01f);
}

TEST_F(BodyTest, ForcesLastForOneStepAndImpulsesActAtOnce) {
    Body& body = MakeBoxBody({}, {1, 1, 1}, 4);
    body.SetUsesGravity(false);
    body.AddForce({200, 0, 0});
    body.AddForce({0, 0, 5}, Push::Acceleration);
    EXPECT_EQ(body.Velocity(), Vec3{});
    Run(0.02);
    EXPECT_NEAR(body.Velocity().x, 1, 1e-5f);
    EXPECT_NEAR(body.Velocity().z, 0.1f, 1e-6f);
    Run(0.1);
    EXPECT_NEAR(body.Velocity().x, 1, 1e-5f);
    body.AddForce({-4, 0, 0}, Push::Impulse);
    body.AddForce({0, 2, 0}, Push::Velocity);
    EXPECT_NEAR(body.Velocity().x, 0, 1e-5f);
    EXPECT_NEAR(body.Velocity().y, 2, 1e-5f);

    // The moment of inertia of a cube of 4 kg is 4/6 kg m² about each axis.
    body.AddTorque({0, 0, 1}, Push::Impulse);
    EXPECT_NEAR(body.Spin().z, 1.5f, 1e-4f);
    body.AddForceAt({1, 0, 0}, body.WorldCentreOfMass() + Vec3{0, 0, 0.5f}, Push::Impulse);
    EXPECT_NEAR(body.Spin().y, 0.75f, 1e-4f);
}

TEST_F(BodyTest, WeighsWhatItsCollidersSay) {
    // A dumb-bell: two cubes of 1 m, with their centres 2 m from the middle.
    SceneObject& object = MakeObject({5, 0, 0});
    for (float x : {-2.f, 2.f}) {
        auto& cube = object.Add<BoxCollider>();
        cube.SetCentre({x, 0, 0});
    }
    object.Add<SphereCollider>().SetTrigger(true);  // triggers add no mass
    Body& body = object.Add<Body>();
    body.SetMass(12);
    EXPECT_LT(Distance(body.CentreOfMass(), {}), 1e-5f);
    const auto spinFor = [&](Vec3 torque) {
        body.SetSpin({});
        body.AddTorque(torque, Push::Impulse);
        return Length(body.Spin());
    };
    EXPECT_NEAR(spinFor({50, 0, 0}), 25, 1e-3f);  // 12 / 6 kg m²
    EXPECT_NEAR(spinFor({0, 50, 0}), 1, 1e-3f);   // 2 + 12 * 2²
    body.SetSpin({0, 3, 0});
    body.SetCentreOfMass({0, 0, 1});  // the velocity is now that of another point
    EXPECT_LT(Distance(body.Velocity(), {3, 0, 0}), 1e-4f);
    EXPECT_LT(Distance(body.VelocityAt({5, 0, 0}), {}), 1e-4f);
    body.SetInertia({1, 2, 4});
    EXPECT_NEAR(spinFor({0, 0, 8}), 2, 1e-4f);
}

TEST_F(BodyTest, FrozenAxesHold) {
    Body& stand = MakeBoxBody({}, {1, 1, 2}, 5);
    stand.SetVelocity({3, 0, 3});
    stand.SetSpin({0, 2, 0});
    stand.SetFrozen(Freeze(106));  // only its vertical movement and its pitch are free
    const Subscription pushes = Loop::Add(Stage::Physics, 0, [&] { stand.AddForceAt({20, 0, 20}, {0.5f, 3, 1}); });
    Run(0.3);
    const Transform& transform = stand.GetTransform();
    EXPECT_LT(std::abs(transform.Position().x) + std::abs(transform.Position().z), 1e-4f);
    EXPECT_LT(transform.Position().y, -0.4f);
    EXPECT_LT(std::abs(transform.Right().y) + std::abs(transform.Right().z), 1e-3f);
    EXPECT_GT(std::abs(transform.Forward().y), 0.1f);
}

TEST_F(BodyTest, KinematicOnesCarryWhatStandsOnThem) {
    Body& lift = MakeBoxBody({}, {4, 0.2f, 4});
    lift.SetKinematic(true);
    Body& box = MakeBoxBody({0, 0.6f, 0}, {1, 1, 1}, 5);
    Run(2);
    EXPECT_TRUE(box.Asleep());
    for (int i = 1; i <= 100; i++) {
        lift.MoveTo({i * 0.02f, i * 0.04f, 0}, {});
        Run(0.02);
    }
    EXPECT_EQ(lift.GetTransform().Position(), (Vec3{2, 4, 0}));
    EXPECT_LT(Distance(box.GetTransform().Position(), {2, 4.6f, 0}), 0.05f);
    EXPECT_NEAR(box.Velocity().y, 2, 0.05f);
    Run(2);
    EXPECT_NEAR(box.GetTransform().Position().y, 4.6f, 0.01f);
    EXPECT_TRUE(box.Asleep());

    lift.GetTransform().SetPosition({20, 4, 0});  // a jump doesn't carry things along, and gives them no speed
    Run(0.1);
    EXPECT_EQ(lift.Velocity(), Vec3{});
    EXPECT_LT(box.GetTransform().Position().y, 4.6f);
}

// A turntable with a concave mesh, like those in levels.
TEST_F(BodyTest, HollowMeshesTurnWithTheirKinematicBody) {
    SceneObject& table = MakeGround(8, 8);
    Body& body = table.Add<Body>();
    body.SetKinematic(true);
    Body& box = MakeBoxBody({2, 0.5f, 0}, {1, 1, 1}, 5);
    Run(0.5);
    for (int i = 1; i <= 100; i++) {
        body.MoveTo({0, i * 0.01f, 0}, Quat::Euler({0, i * 0.9f, 0}));
        Run(0.02);
    }
    // The box slips a little when the table starts.
    EXPECT_LT(Distance(box.GetTransform().Position(), {0, 1.5f, -2}), 0.25f);
    EXPECT_LT(Angle(box.GetTransform().Rotation(), Quat::Euler({0, 90, 0})), 8);
}

// Props that wait for a truck. If physics stored a pair for each two that touch, a small level would take gigabytes.
TEST_F(BodyTest, ThousandsThatStandInOnePlaceHaveFewPairs) {
    MakeGround();
    for (int i = 0; i < 1000; i++) MakeBoxBody({0, 0.5f, 0}, {1, 1, 1}).SetKinematic(true);
    Run(0.1);
    EXPECT_LT(world->dynamics.getPairCache()->getNumOverlappingPairs(), 250'000);
    const Body& box = MakeBoxBody({0, 2, 0}, {1, 1, 1});
    Run(2);
    EXPECT_NEAR(box.GetTransform().Position().y, 1.5f, 0.1f);
    for (int i = 0; i < 300; i++) MakeBox({0, 0.5f, 0}, {1, 1, 1}).Get<Collider>()->SetTrigger(true);
    Run(0.1);
    EXPECT_LT(world->dynamics.getPairCache()->getNumOverlappingPairs(), 250'000);
}

TEST_F(BodyTest, PartsBecomeBodiesOfTheirOwn) {
    MakeGround();
    Body& truck = MakeBoxBody({0, 2, 0}, {2, 1, 4}, 750);
    truck.SetUsesGravity(false);
    SceneObject& door = MakeBox({1.2f, 2, 0}, {0.2f, 1, 1}, &truck.GetTransform());
    EXPECT_EQ(door.Get<Collider>()->AttachedBody(), &truck);
    Run(0.1);
    EXPECT_NEAR(truck.CentreOfMass().x, 0.029f, 0.001f);  // the door has 0.2 of 8.2 m³, and lies at x = 1.2 m

    door.GetTransform().SetParent(nullptr, Keep::World);
    Body& own = door.Add<Body>();
    EXPECT_EQ(door.Get<Collider>()->AttachedBody(), &own);
    EXPECT_NEAR(truck.CentreOfMass().x, 0, 1e-5f);
    Run(2);
    EXPECT_LT(door.GetTransform().Position().y, 0.6f);

    // Without the body, the collider is part of the level again, and supports things.
    DestroyNow(&own);
    Body& ball = MakeBallBody(door.GetTransform().Position() + Vec3{0, 1.5f, 0}, 0.1f);
    Run(0.3);
    EXPECT_EQ(door.Get<Collider>()->AttachedBody(), nullptr);
    EXPECT_LT(ball.GetTransform().Position().y, door.GetTransform().Position().y + 1.5f);
}

TEST_F(BodyTest, KinematicOnesBelowAnotherBodyGoAlong) {
    Body& truck = MakeBoxBody({0, 0, 0}, {2, 1, 4}, 750);
    truck.SetUsesGravity(false);
    truck.SetInterpolated(true);
    SceneObject& arm = MakeBox({0, 1.5f, 0}, {1, 1, 1}, &truck.GetTransform());
    Body& driver = arm.Add<Body>();
    driver.SetKinematic(true);
    truck.SetVelocity({0, 0, 10});
    for (int i = 0; i < 100; i++) {
        Loop::Step(0.015);
        EXPECT_LT(Distance(arm.GetTransform().LocalPosition(), {0, 1.5f, 0}), 1e-4f);
    }
    const float z = truck.GetTransform().Position().z;
    EXPECT_GT(z, 10);
    EXPECT_TRUE(Physics::Raycast({{0, 5, z}, -Vec3::Up()}, 3.5f));  // other queries find it, too
}

TEST_F(BodyTest, SleepsInTheAirUntilItIsTouched) {
    Body& still = MakeBoxBody({0, 5, 0}, {1, 1, 1});
    still.Sleep();
    Run(1);
    EXPECT_EQ(still.GetTransform().Position(), (Vec3{0, 5, 0}));
    MakeBallBody({0, 7, 0}, 0.3f);
    Run(1);
    EXPECT_FALSE(still.Asleep());
    EXPECT_LT(still.GetTransform().Position().y, 5);
}

TEST_F(BodyTest, StaysAsleepAfterWhatCameBeforeButNotAfterWhatCameLater) {
    const Ref<SceneObject> floor = &MakeBox({20, 0, 0}, {5, 1, 5});
    Body &lifted = MakeBoxBody({0, 5, 0}, {1, 1, 1}), &lying = MakeBoxBody({20, 1, 0}, {1, 1, 1});
    Run(0.1);
    lifted.GetTransform().SetPosition({0, 8, 0});
    lifted.Sleep();
    lying.Sleep();
    DestroyNow(floor.Get());
    Run(1);
    EXPECT_EQ(lifted.GetTransform().Position(), (Vec3{0, 8, 0}));
    EXPECT_LT(lying.GetTransform().Position().y, -1);
}

// A sleeping body must wake when its support disappears, in whatever way.
TEST_F(BodyTest, WakesWhenItsHoldIsLost) {
    const std::pair<const char*, void (*)(SceneObject&)> ways[] = {
        {"moved", [](SceneObject& floor) { floor.GetTransform().SetPosition({30, 0, 0}); }},
        {"disabled", [](SceneObject& floor) { floor.Get<Collider>()->SetEnabled(false); }},
        {"made a zone", [](SceneObject& floor) { floor.Get<Collider>()->SetTrigger(true); }},
        {"inactive", [](SceneObject& floor) { floor.SetActive(false); }},
        {"on another layer", [](SceneObject& floor) { floor.SetLayer(9); }},
        {"destroyed", [](SceneObject& floor) { Destroy(&floor); }},
    };
    for (const auto& [name, remove] : ways) {
        const Ref<SceneObject> floor = &MakeBox({}, {5, 1, 5});
        Body& box = MakeBoxBody({0, 1, 0}, {1, 1, 1});
        Run(1.5);
        ASSERT_TRUE(box.Asleep()) << name;
        remove(*floor);
        Run(0.5);
        EXPECT_LT(box.GetTransform().Position().y, 0.5f) << name;
        DestroyNow(&box.GetObject());
        DestroyNow(floor.Get());
    }
}

TEST_F(BodyTest, SlidesOverAFlatMeshWithoutTripping) {
    MakeGround(100, 400);
    Body& box = MakeBoxBody({0, 0.5f, -60}, {1.8f, 1, 4}, 750);
    box.GetObject().Get<Collider>()->SetMaterial(&PhysicsMaterial::Create("Ice"));
    box.GetObject().Get<Collider>()->Material()->dynamicFriction =
        box.GetObject().Get<Collider>()->Material()->staticFriction = 0;
    box.GetObject().Get<Collider>()->Material()->frictionRule = Combine::Minimum;
    Run(0.5);
    const float rest = box.GetTransform().Position().y;
    box.SetVelocity({1, 0, 25});
    float highest = 0;
    for (int i = 0; i < 200; i++) {
        Run(0.02);
        highest = std::max(highest, box.GetTransform().Position().y - rest);
    }
    EXPECT_GT(box.GetTransform().Position().z, 35);
    EXPECT_LT(highest, 0.001f);
}

// Trucks without tyres ride on capsules. Ground and wall are one mesh, as in an arena.
TEST_F(BodyTest, ACapsuleStopsAtAWallAndLiesLevel) {
    MeshData valley;
    for (const Vec3 at : {Vec3{0, 0, -9}, {0, 0, -1}, {0, 0, 2}, {0, 2, 2}}) valley.points.push_back(at - Vec3{9, 0, 0});
    for (const Vec3 at : {Vec3{0, 0, -9}, {0, 0, -1}, {0, 0, 2}, {0, 2, 2}}) valley.points.push_back(at + Vec3{9, 0, 0});
    for (uint32_t i = 0; i < 3; i++) valley.indices.insert(valley.indices.end(), {i, i + 1, i + 4, i + 1, i + 5, i + 4});
    MakeObject({}).Add<MeshCollider>().SetSharedMesh(&Mesh::Create("Valley", std::move(valley)));
    Body& body = MakeObject({0, 0.5f, -2}).Add<Body>();
    auto& capsule = body.GetObject().Add<CapsuleCollider>();
    capsule.SetRadius(0.4f), capsule.SetHeight(2), capsule.SetDirection(0);
    for (int i = 0; i < 200; i++) {
        body.AddForce({0, 0, 8}, Push::Acceleration);
        Run(0.02);
    }
    const Transform& place = body.GetTransform();
    EXPECT_NEAR(place.Position().z, 1.6f, 0.02f);
    EXPECT_NEAR(place.Position().y, 0.4f, 0.02f);
    EXPECT_LT(std::abs(place.Right().y), 0.01f);
}

TEST_F(BodyTest, ContinuousOnesStopAtThinWalls) {
    MakeGround();
    MakeBox({0, 5, 10}, {10, 10, 0.1f});
    Body& ball = MakeBallBody({0, 5, 0}, 0.2f);
    Body& chassis = MakeBoxBody({5, 20, -5}, {1.8f, 0.9f, 4.4f}, 750);
    for (Body* body : {&ball, &chassis}) body->SetContinuous(true);
    ball.SetVelocity({0, 0, 97});
    chassis.SetVelocity({0, -60, 0});
    for (int i = 0; i < 100; i++) {
        Run(0.02);
        EXPECT_LT(ball.GetTransform().Position().z, 10);
        EXPECT_GT(chassis.GetTransform().Position().y, 0);
    }
}

// Trucks weigh some six hundred times as much as a cone, and come down on it at any angle.
TEST_F(BodyTest, NothingIsPressedThroughTheGround) {
    std::mt19937 random(3);
    const auto one = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
    MakeGround(40, 1000);
    for (int turn = 0; turn < 3000; turn++) {
        const float x = one(-60, 60), z = one(-60, 60);
        Body& cone = MakeBoxBody({x, 0.6f, z}, {0.3f, 1.2f, 0.3f}, 8);
        Body& truck = MakeBoxBody({x + one(-1, 1), one(1, 5), z + one(-2, 2)}, {1.8f, 0.9f, 4.4f}, 5000);
        truck.GetTransform().SetRotation(Quat::Euler({one(-60, 60), one(0, 360), one(-60, 60)}));
        truck.SetVelocity({one(-20, 20), one(-20, 0), one(-20, 20)});
        truck.SetSpin({one(-4, 4), one(-4, 4), one(-4, 4)});
        for (Body* body : {&cone, &truck}) body->SetContinuous(true);
        Run(1.2);
        ASSERT_GT(cone.GetTransform().Position().y, 0) << turn;
        for (Body* body : {&cone, &truck}) Destroy(&body->GetObject());
    }
}

TEST_F(BodyTest, NothingStopsABodyThatReturnsWithoutItsCollider) {
    MakeBox({0, 0, 10}, {10, 10, 0.1f});
    Body& ball = MakeBallBody({}, 0.2f);
    ball.SetContinuous(true);
    Run(0.02);
    ball.GetObject().SetActive(false);
    Destroy(ball.Get<Collider>(Where::Here, Inactive::Include));
    Run(0.02);
    ball.GetObject().SetActive(true);
    ball.SetVelocity({0, 0, 97});
    Run(0.5);
    EXPECT_GT(ball.GetTransform().Position().z, 20);
}

TEST_F(BodyTest, FramesShowABlendAndStepsTheTruth) {
    Body& body = MakeBoxBody({}, {1, 1, 1});
    body.SetUsesGravity(false);
    body.SetInterpolated(true);
    body.SetVelocity({10, 0, 0});
    float truth = 0, shown = 0;
    const Subscription step = Loop::Add(Stage::Physics, 0, [&] { truth = body.GetTransform().Position().x; });
    const Subscription frame = Loop::Add(Stage::Update, 0, [&] { shown = body.GetTransform().Position().x; });
    for (int i = 0; i < 50; i++) {
        const float before = shown;
        Loop::Step(1 / 144.);
        if (i > 10) EXPECT_NEAR(shown - before, 10 / 144.f, 1e-3f) << i;
        EXPECT_NEAR(truth, std::round(truth / 0.2f) * 0.2f, 1e-4f);
    }
    body.GetTransform().SetPosition({-100, 0, 0});  // moves both positions between which frames interpolate
    Loop::Step(0.0001);
    EXPECT_EQ(shown, -100);
}

TEST_F(BodyTest, LeavesAnOverlapNoFasterThanItMay) {
    MakeGround();
    Body& body = MakeBoxBody({0.2f, 0, 0.3f}, {1, 1, 1}, 10);  // it starts half a metre inside the other
    body.SetMaxPushOut(1.5f);
    float last = 0, fastest = 0;
    for (int i = 0; i < 100; i++) {
        Run(0.02);
        fastest = std::max(
            fastest, (body.GetTransform().Position().y - std::exchange(last, body.GetTransform().Position().y)) / 0.02f);
    }
    EXPECT_LT(fastest, 1.6f);
    EXPECT_GT(fastest, 1.3f);
    EXPECT_NEAR(last, 0.5f, 0.02f);
}

TEST_F(BodyTest, RefusesWhatMakesNoSense) {
    Body& body = MakeBoxBody({}, {1, 1, 1}, 3);
    const float nan = std::nanf("");
    struct Quiet : LogWriter {
        void Write(const LogEntry& entry) override {
            EXPECT_EQ(entry.about.Get(), about) << entry.message;
            refusals++;
        }
        Object* about = nullptr;
        int refusals = 0;
    } quiet;
    LogWriter* const former = Log::SetWriter(&quiet);
    quiet.about = &body;
    body.SetMass(0);
    body.SetMass(nan);
    body.SetVelocity({nan, 0, 0});
    body.AddForce({0, kInfinity, 0});
    body.MoveTo({nan, 0, 0}, {});
    auto& box = *body.Get<BoxCollider>();
    quiet.about = &box;
    box.SetSize({1, -1, 1});
    Log::SetWriter(former);
    EXPECT_EQ(quiet.refusals, 6);
    EXPECT_EQ(body.Mass(), 3);
    EXPECT_EQ(box.Size(), Vec3::One());
}

TEST_F(BodyTest, ForcesWithoutMeasureEndInNumbers) {
    MakeGround();
    Body &mad = MakeBoxBody({0, 0.5f, 0}, {1, 1, 1}, 4000), &neighbour = MakeBoxBody({1, 0.5f, 0}, {1, 1, 1}, 1);
    for (const Vec3 push : {Vec3{3e38f, 0, 0}, Vec3{1e6f, 0, 0}}) {
        mad.AddForce(push, Push::Velocity);
        mad.AddTorque(push, Push::Impulse);
        Run(0.1);
        for (const Body* body : {&mad, &neighbour}) {
            EXPECT_LE(Length(body->Velocity()), 1001);
            EXPECT_LT(Length(body->GetTransform().Position()), 1000);
        }
    }
}

}  // namespace
}  // namespace engine
