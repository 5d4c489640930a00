#include "game/driving/vehicle/clutch.h"

#include <gtest/gtest.h>

namespace game {

TEST(Clutch, PassesTorqueTowardsTheSlowerSideUntilItLocks) {
    Clutch clutch;
    clutch.maxPressure = 10000;
    clutch.clutchPosition = 0.5f;  // gives a pressure of 5000, with which it locks below a difference of 25 rad/s
    const float drag = 0.15f * 5000 * 0.27f;
    struct {
        float engine, drive, passes;
        bool locks;
    } const cases[] = {{200, 100, drag, false}, {100, 200, -drag, false}, {100, 80, 0, true}, {100, 120, 0, true}};
    for (const auto& [engine, drive, passes, locks] : cases) {
        EXPECT_NEAR(clutch.GetDrag(engine, drive, 1), passes, 1e-3);
        EXPECT_EQ(clutch.locked, locks);
    }
    EXPECT_NEAR(clutch.GetDrag(200, 100, 1.2f), 1.2f * drag, 1e-3);
}

}  // namespace game
