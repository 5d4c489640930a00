#include "game/driving/damage/tearing/panel_swing.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/core/random.h"

using namespace engine;

namespace game {

static constexpr float kStep = 0.02f;

static PanelSwing Door() {
    PanelSwing door;
    door.leaves[0] = {0.5f, 2, 10, {Motion::Limited, 0, 70, {12, 2}, 12}};
    door.leaves[1] = {0.5f, 1, 12, {Motion::Limited, -8, 55, {7, 1}, 6}};
    return door;
}

// It hangs from its upper edge, and its weight pulls it shut.
TEST(PanelSwing, ComesToRestWhereItsSpringsHoldItsWeight) {
    PanelSwing door = Door();
    door.Kick(0, 8);
    for (int step = 0; step < 500; step++) door.Step({Vec3::Forward(), -Vec3::Up(), {0, -9.81f, 0}, 0}, kStep);
    const auto& [first, second] = door.leaves;
    const auto weight = [](float newtonMetres, float angle) { return 9.81f * newtonMetres * std::sin(angle * kRadians); };
    const float tip = weight(1 * 0.275f, first.angle + second.angle);
    EXPECT_NEAR(7 * (6 - second.angle) * kRadians, tip, 0.01f);
    EXPECT_NEAR(12 * (12 - first.angle) * kRadians, weight(2 * 0.275f + 1 * 0.5f, first.angle) + tip, 0.01f);
}

TEST(PanelSwing, StaysWithinItsLimitsInAnyCrash) {
    PanelSwing door = Door();
    Random chance(3);
    float most = 0;
    for (int step = 0; step < 2000; step++) {
        door.Step({Vec3::Forward(), -Vec3::Up(), chance.InSphere() * 3000, chance.Range(-50.f, 50.f)}, kStep);
        for (const PanelSwing::Leaf& leaf : door.leaves) {
            ASSERT_GE(leaf.angle, leaf.hinge.low - 0.01f);
            ASSERT_LE(leaf.angle, leaf.hinge.high + 0.01f);
        }
        most = std::max(most, door.leaves[0].angle);
    }
    EXPECT_GT(most, 60);
}

}  // namespace game
