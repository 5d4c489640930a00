#pragma once

#include <array>

namespace game {

// Coefficients of the magic formula by Pacejka (1989), as far as forces depend on them. Loads in kN, angles in degrees,
// slip ratios in percent.
struct TyreCoefficients {
    float a0, a1, a2, a3, a4, a6, a7, a12, a13;  // for the force sideways
    float b0, b1, b2, b3, b4, b5, b6, b7, b8;    // for the force ahead
    bool operator==(const TyreCoefficients&) const = default;
};

extern const TyreCoefficients kReferenceTyre;  // a car tyre, used until a truck has loaded its own
extern const TyreCoefficients kFrontTruckTyre, kRearTruckTyre;

float CalcLongitudinalForce(float load, float slipRatio, float grip, const TyreCoefficients&);
float CalcLateralForce(float load, float slipAngle, float grip, const TyreCoefficients&);

// The slips at which a tyre pulls best, by load.
struct IdealSlips {
    static constexpr int HAT_ITERATIONS = 10;
    static constexpr float HAT_LOAD = 0.5f;  // kN from one entry to the next; the first is for 0.5 kN

    struct Entry {
        float ratio = 0.5f, angle = 25;
        float inverseRatio = 1 / 0.5f, inverseAngle = 1 / 25.f;
    };
    std::array<Entry, HAT_ITERATIONS> entries;

    Entry At(float load) const;  // `load` is in newtons
};

// The ideal slips are searched once for each tyre and grip, and kept.
const IdealSlips& FindIdealSlips(const TyreCoefficients&, float grip);

}  // namespace game
