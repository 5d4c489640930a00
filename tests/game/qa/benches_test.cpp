#include "engine/core/time.h"
#include "game/qa/benches/axle_drop_test.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

using BenchTest = TruckTest;

TEST_F(BenchTest, TheAxleBenchGivesThePhysicsItsStepBack) {
    const double usual = Time::FixedStep();
    SceneObject& bench = SceneObject::Create("Bench");
    bench.Add<AxleDropTest>();
    Run(0.1);
    EXPECT_LT(Time::FixedStep(), usual);
    Destroy(&bench);
    Run(0.1);
    EXPECT_EQ(Time::FixedStep(), usual);
}

}  // namespace
}  // namespace game
