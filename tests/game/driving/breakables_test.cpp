#include "engine/physics/joint.h"
#include "game/driving/breakables/breakable.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

class BreakableTest : public TruckTest {
protected:
    static SceneObject& Put(const char* name) {
        return Instantiate(*Assets::Load<SceneObject>(std::string("Breakables/") + name), {0, 0.01f, 0}, {});
    }
    static void Knock(SceneObject& thing, float impulse) {
        thing.Get<Body>()->AddForceAt({0, 0, impulse}, thing.Get<Collider>()->WorldBounds().centre + Vec3{0, 0.5f, 0},
                                      Push::Impulse);
        Run(0.1);
    }
};

TEST_F(BreakableTest, AHoardingBreaksOnlyOnceItHasSettledAndCanBePutBack) {
    SceneObject& hoarding = Put("hoarding");
    Knock(hoarding, 500);
    EXPECT_TRUE(hoarding.Get<Joint>());
    Run(3);
    Knock(hoarding, 500);
    EXPECT_FALSE(hoarding.Get<Joint>());
    EXPECT_EQ(hoarding.Layer(), engine::Layers::Index("Debris"));
    EXPECT_EQ(hoarding.Get<Body>()->Mass(), 20);

    hoarding.Get<Breakable>()->OnRestore();
    EXPECT_TRUE(hoarding.Get<Joint>());
    EXPECT_EQ(hoarding.Layer(), 0);
    EXPECT_EQ(hoarding.Get<Body>()->Mass(), 60);
}

TEST_F(BreakableTest, AGateFirstSwingsAndThenComesOff) {
    SceneObject& gate = Put("gate");
    Run(0.5);
    EXPECT_EQ(gate.GetAll<Joint>().size(), 2);
    Knock(gate, 400);  // hard enough to break the latch
    Knock(gate, 200);
    Run(0.5);
    ASSERT_EQ(gate.GetAll<Joint>().size(), 1);
    EXPECT_GT(std::abs(gate.Get<HingeJoint>()->Angle()), 5);
    Knock(gate, 8000);
    EXPECT_FALSE(gate.Get<Joint>());
}

TEST_F(BreakableTest, APinKnowsWhenItHasFallen) {
    auto& pin = *Put("pin").Get<BowlingPin>();
    Run(0.5);
    EXPECT_FALSE(pin.knockedDown);
    pin.Get<Body>()->SetVelocity({0, 3, 0});
    Knock(pin.GetObject(), 40);
    Run(2);
    EXPECT_TRUE(pin.knockedDown);
    pin.ResetPin();
    Run(0.5);
    EXPECT_FALSE(pin.knockedDown);
    EXPECT_FALSE(pin.Get<Body>()->Kinematic());
}

}  // namespace
}  // namespace game
