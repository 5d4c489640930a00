#pragma once

#include <string>

#include "engine/core/maths.h"
#include "game/driving/wheels/tyre_tables.h"

namespace game {

class Wheel;
struct WheelContact;

// How a tyre grips: slip, the magic formula, and the wheel's spin against both.
class TyreGrip {
public:
    TyreGrip(Wheel& wheel, WheelContact& contact) : wheel_(wheel), contact_(contact) {}

    void Initialise(float gripMaterial) { gripMaterial_ = gripMaterial; }
    void LoadTiresData(const std::string& tires);  // loads the data for tyres of its axle; the name has no effect

    // These three turn the wheel. RoadForce gives the force between tread and ground for one ray that carries this load.
    engine::Vec3 RoadForce(float load, engine::Vec3 groundNormal);
    void SpinInAir();
    void SpinBareRim();
    float InverseInertia() const { return multiplytotalRotationlInertia_; }

    // ---- Traction control ----
    bool tractionControlEnabled = true, isTCSActive = false;
    float tcsSlipThreshold = 0.15f, tcsResponseRate = 5, tcsMinTorqueMultiplier = 0.1f;
    float tcsActiveTorqueReduction = 1, targetTorqueReduction = 1;

private:
    void FindAxes(engine::Vec3 groundNormal);
    void CalcForces(float load);
    void UpdateTractionControl();
    void SpinAgainst(float torque, float reaction, float friction);

    Wheel& wheel_;
    WheelContact& contact_;
    TyreCoefficients coefficients_ = kReferenceTyre;
    const IdealSlips* idealSlips_ = nullptr;
    float differentialSlipRatio_ = 0, tanSlipAngle_ = 0;  // they follow the true slip with some delay
    float dampAbsRoadVelo_ = 0;
    float gripMaterial_ = 1, allowedMultiply_ = 0.34f;
    float multiplytotalRotationlInertia_ = 0, rollingResistanceTorque_ = 0;
};

}  // namespace game
