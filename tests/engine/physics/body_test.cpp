#include <algorithm>

#include "engine/core/loop.h"
#include "engine/core/time.h"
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

    // A cube of 4 kg has 4/6 kg m² about each axis.
    body.AddTorque({0, 0, 1}, Push::Impulse);
    EXPECT_NEAR(body.Spin().z, 1.5f, 1e-4f);
    body.AddForceAt({1, 0, 0}, body.WorldCentreOfMass() + Vec3{0, 0, 0.5f}, Push::Impulse);
    EXPECT_NEAR(body.Spin().y, 0.75f, 1e-4f);
}

}  // namespace
}  // namespace engine
