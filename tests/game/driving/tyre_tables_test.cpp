#include "game/driving/wheels/tyre_tables.h"

#include <gtest/gtest.h>

namespace game {

TEST(TyreTables, PeakSlipIsWhereTheTyrePullsBest) {
    for (const TyreCoefficients& tyre : {kFrontTruckTyre, kRearTruckTyre}) {
        const IdealSlips& slips = FindIdealSlips(tyre, 1);
        for (int i = 0; i < IdealSlips::HAT_ITERATIONS; i++) {
            const float load = IdealSlips::HAT_LOAD * float(i + 1);
            const auto& [ratio, angle, inverseRatio, inverseAngle] = slips.entries[i];
            const float ahead = CalcLongitudinalForce(load, ratio, 1, tyre), aside = CalcLateralForce(load, angle, 1, tyre);
            EXPECT_GE(ahead, CalcLongitudinalForce(load, ratio * 0.7f, 1, tyre));
            EXPECT_GE(ahead, CalcLongitudinalForce(load, ratio * 1.4f, 1, tyre));
            EXPECT_GE(aside, CalcLateralForce(load, angle * 0.7f, 1, tyre));
            EXPECT_NEAR(ratio * inverseRatio, 1, 1e-5);
            EXPECT_NEAR(angle * inverseAngle, 1, 1e-5);
        }
    }
}

TEST(TyreTables, LoadsBetweenEntriesAreBlended) {
    IdealSlips slips;
    for (int i = 0; i < IdealSlips::HAT_ITERATIONS; i++) slips.entries[i].ratio = float(i);
    struct {
        float newtons, ratio;
    } const cases[] = {{0, 0},    {499, 0},   {500, 0}, {1250, 1.5f},  {4999, 8.998f},
                       {5000, 9}, {90000, 9}, {NAN, 0}, {-INFINITY, 0}};
    for (const auto& [newtons, ratio] : cases) EXPECT_NEAR(slips.At(newtons).ratio, ratio, 1e-3) << newtons;
}

TEST(TyreTables, EqualTyresShareOneTable) {
    EXPECT_EQ(&FindIdealSlips(kFrontTruckTyre, 1), &FindIdealSlips(kFrontTruckTyre, 1));
    EXPECT_NE(&FindIdealSlips(kFrontTruckTyre, 1), &FindIdealSlips(kFrontTruckTyre, 0.5f));
}

}  // namespace game
