#include "game/driving/wheels/tyre_lattice.h"

#include <cmath>

#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

using TyreLatticeTest = EngineTest;

constexpr TyreLattice::Spec kTyre{.segments = 16,
                                  .radius = 0.8f,
                                  .rimRadius = 0.35f,
                                  .width = 1,
                                  .mass = 300,
                                  .carcassStiffness = 20000,
                                  .carcassDamping = 100,
                                  .hoopStiffness = 40000,
                                  .hoopDamping = 100,
                                  .shearStiffness = 10000,
                                  .shearDamping = 50,
                                  .inflationPressure = 100000,
                                  .contactStiffness = 200000,
                                  .contactDamping = 500,
                                  .friction = 1,
                                  .slipReferenceSpeed = 0.5f};

// Holds the wheel's centre at this height until the tyre is at rest, and returns the force on it.
Vec3 Reaction(const TyreLattice::Spec& spec, float height, Vec3 gravity) {
    const TyreLattice::HubState hub{{0, height, 0}};
    TyreLattice tyre;
    tyre.Build(spec);
    tyre.Seed(hub);
    for (int node = 0; node < tyre.NodeCount(); node++) tyre.SetContact(node, {{}, Vec3::Up()});
    for (int step = 0; step < 1000; step++) tyre.Step(0.002f, 4, hub, gravity);
    tyre.Complete();
    return tyre.ReactionForce();
}

TEST_F(TyreLatticeTest, InTheAirTheHubCarriesItsWeightAndNoMore) {
    EXPECT_LT(Length(Reaction(kTyre, 1, {})), 1);
    EXPECT_LT(Distance(Reaction(kTyre, 1, {0, -9.81f, 0}), {0, -300 * 9.81f, 0}), 10);
}

TEST_F(TyreLatticeTest, ItPushesBackTheHarderTheFlatterItIs) {
    const float light = Reaction(kTyre, 0.75f, {}).y, deep = Reaction(kTyre, 0.65f, {}).y;
    EXPECT_GT(light, 1000);
    EXPECT_GT(deep, 2 * light);
}

TEST_F(TyreLatticeTest, SenselessFiguresAreCorrected) {
    TyreLattice tyre;
    tyre.Step(0.02f, 1, {}, {});
    tyre.Build({.segments = 3, .radius = NAN, .rimRadius = 5, .width = 1, .carcassDamping = 1e6f});
    EXPECT_EQ(tyre.NodeCount(), 24);
    const TyreLattice::Spec& spec = tyre.Corrected();
    EXPECT_FLOAT_EQ(spec.rimRadius, 0.95f * 0.05f);
    EXPECT_FLOAT_EQ(spec.rimWidth, 0.37f);
    EXPECT_NEAR(3 * spec.carcassDamping * 1.8f, 1.f / 24 / 0.0005f, 0.01f);
}

}  // namespace
}  // namespace game
