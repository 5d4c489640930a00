#include "game/driving/wheels/tyre_tables.h"

#include <cmath>
#include <list>

#include "engine/core/maths.h"

namespace game {

const TyreCoefficients kReferenceTyre{1.5f, -40, 1600, 2600,  8.7f, -0.24f, 1, -0.29f, 17.8f,
                                      1.5f, -80, 1950, 23.3f, 390,  0.05f,  0, 0.055f, -0.024f};
const TyreCoefficients kFrontTruckTyre{1.4f, 0, 1400, 2300,  4.7f, -0.24f, 1, -0.29f, 17.8f,
                                       1.5f, 0, 3600, 23.3f, 370,  0.1f,   0, 0.055f, -0.024f};
const TyreCoefficients kRearTruckTyre{1.4f, 0, 1100, 2300,  12.7f, -0.24f, 1, -0.29f, 17.8f,
                                      1.5f, 0, 3600, 23.3f, 370,   0.1f,   0, 0.055f, -0.024f};

float CalcLongitudinalForce(float z, float slipRatio, float grip, const TyreCoefficients& t) {
    const float peak = t.b1 * z + t.b2;
    const float x = 100 * slipRatio * (t.b3 * z + t.b4) * std::exp(-t.b5 * z) / (peak * t.b0);
    const float bend = t.b6 * z * z + t.b7 * z + t.b8;
    return peak * z * grip * std::sin(t.b0 * std::atan(x + bend * (std::atan(x) - x)));
}

float CalcLateralForce(float z, float slipAngle, float grip, const TyreCoefficients& t) {
    const float peak = t.a1 * z + t.a2;
    const float x = slipAngle * t.a3 * std::sin(2 * std::atan(z / t.a4)) / (peak * t.a0 * z);
    const float bend = t.a6 * z + t.a7;
    return t.a12 * z + t.a13 + peak * z * grip * std::sin(t.a0 * std::atan(x + bend * (std::atan(x) - x)));
}

IdealSlips::Entry IdealSlips::At(float load) const {
    const float z = load * 0.001f;
    if (!(z >= HAT_LOAD)) return entries.front();  // also true if the load is NaN
    if (z >= HAT_LOAD * HAT_ITERATIONS) return entries.back();
    const int lower = int(z / HAT_LOAD) - 1;
    const float share = (z - HAT_LOAD * float(lower + 1)) / HAT_LOAD;
    const Entry &a = entries[lower], &b = entries[lower + 1];
    const auto blend = [&](float Entry::* member) { return (1 - share) * a.*member + share * b.*member; };
    return {blend(&Entry::ratio), blend(&Entry::angle), blend(&Entry::inverseRatio), blend(&Entry::inverseAngle)};
}

static IdealSlips Search(const TyreCoefficients& tyre, float grip) {
    IdealSlips found;
    for (int i = 0; i < IdealSlips::HAT_ITERATIONS; i++) {
        const float load = IdealSlips::HAT_LOAD * float(i + 1);
        IdealSlips::Entry& entry = found.entries[i];
        float mostAhead = 0, mostSideways = 0;
        for (int j = 0; j < 400; j++) {
            const float ratio = 0.01f * float(j) - 2, angle = 0.1f * float(j) - 20;
            if (const float force = CalcLongitudinalForce(load, ratio, grip, tyre); force > mostAhead)
                mostAhead = force, entry.ratio = ratio, entry.inverseRatio = 1 / ratio;
            if (const float force = CalcLateralForce(load, angle, grip, tyre); force > mostSideways)
                mostSideways = force, entry.angle = angle, entry.inverseAngle = 1 / angle;
        }
    }
    return found;
}

const IdealSlips& FindIdealSlips(const TyreCoefficients& tyre, float grip) {
    struct Known {
        TyreCoefficients tyre;
        float grip;
        IdealSlips slips;
    };
    static std::list<Known> all;  // wheels keep references into it
    for (const Known& known : all)
        if (known.tyre == tyre && known.grip == grip) return known.slips;
    return all.emplace_back(tyre, grip, Search(tyre, grip)).slips;
}

}  // namespace game
