// How a tyre grips: slip, the magic formula, and the wheel's spin against both.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "game/driving/input/input_base.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

// Fast stand-ins for atan and sin, which the game's handling is tuned with. They are not exact: do not replace them.
static float PseudoAtan(float x) {
    const float size = std::abs(x);
    return x * (1 + 1.1f * size) / (1 + 2 * 0.318f * (1.1f * x * x + 1.6f * size));
}
static float PseudoSin(float x) {
    constexpr float kPi = 3.1415927f, B = 1.2732395f, C = -0.40528473f;  // 4/π, -4/π²
    if (x < -kPi) x += 2 * kPi;
    if (x > kPi) x -= 2 * kPi;
    return B * x + C * x * std::abs(x);
}

// The lateral coefficient for loads, turned round; the same for both axles.
static constexpr float kInverseLoad = 0.114f;

void Wheel::LoadTiresData(const std::string&) {
    const bool front = wheelPos == WheelPos::FRONT_LEFT || wheelPos == WheelPos::FRONT_RIGHT;
    coefficients_ = front ? kFrontTruckTyre : kRearTruckTyre;
    idealSlips_ = &FindIdealSlips(coefficients_, gripMaterial);
    dampAbsRoadVelo_ = cardynamics ? cardynamics->dampAbsRoadVelo : 0;
}

void Wheel::UpdateTractionControl() {
    targetTorqueReduction = 1;
    isTCSActive = tractionControlEnabled && onGroundDown && differentialSlipRatio_ > tcsSlipThreshold && driveTorque > 0;
    if (isTCSActive) {
        const float excess = Clamp01((differentialSlipRatio_ - tcsSlipThreshold) / (2 * tcsSlipThreshold));
        targetTorqueReduction = 1 + excess * (tcsMinTorqueMultiplier - 1);
    }
    tcsActiveTorqueReduction = Lerp(tcsActiveTorqueReduction, targetTorqueReduction, Time::Delta() * tcsResponseRate);
}

// The force between tread and ground for one ray, which carries this load.
Vec3 Wheel::RoadForce(float load, Vec3 groundNormal) {
    UpdateTractionControl();
    const bool held = tractionControlEnabled && driveTorque > 0;
    const float torque = held ? driveTorque * tcsActiveTorqueReduction * driveTorqueScale : driveTorque;
    rollingResistanceTorque_ = rollingFrictionCoefficient * load * radius;
    const float friction = 5 * handbrakeFrictionTorque * handbrake * damageBrakeTorqueScale + rollingResistanceTorque_ +
                           driveFrictionTorque + wheelFrictionTorque;
    multiplytotalRotationlInertia_ = 1 / std::max(rotationalInertia + drivetrainInertia, 5.f);

    FindAxes(groundNormal);
    CalcForces(load);
    const bool spinning = carController->isCyclone || carController->isLastResort;
    fx *= isFront || fullLock || spinning ? 0.2f : 0.1f;
    allowedMultiply_ = spinning ? allowedMultiply_ + (0.15f - allowedMultiply_) * 6 * Time::Delta() : 0.3f;
    fy *= allowedMultiply_;

    SpinAgainst(torque, fx * radius, friction);
    return (forwardNormal_ * fx + rightNormal_ * fy) * 2.7f;
}

void Wheel::FindAxes(Vec3 groundNormal) {
    const Pedals& pedals = carController->pedals;
    const bool pulls = carController->damageSteeringBias != 0 || damageSteeringOffset != 0;
    if (carController->isCyclone || carController->isLastResort) rightNormal_ = rightCyclone;
    else if (pedals.steering != 0 || pedals.rearSteering != 0 || pulls || loopAssistZoneCount > 0) rightNormal_ = right;
    else rightNormal_ = -flatRight_;
    forwardNormal_ = Cross(rightNormal_, groundNormal);
    wheelRoadVeloLat = Dot(rightNormal_, wheelVelo_);
    wheelRoadVelo = Dot(forwardNormal_, wheelVelo_);
}

void Wheel::CalcForces(float load) {
    const float step = Time::Delta();
    const IdealSlips::Entry ideal = idealSlips_ ? idealSlips_->At(load) : IdealSlips::Entry{};
    idealSlipRatio = ideal.ratio;
    idealSlipAngle = ideal.angle;

    // The slip follows the speeds with a delay that shrinks as the truck gets faster.
    wheelTireVelo = angularVelocity * radius;
    const float pace = std::max(std::abs(wheelRoadVelo), dampAbsRoadVelo_);
    differentialSlipRatio_ += (wheelTireVelo - wheelRoadVelo - pace * differentialSlipRatio_) * step;
    tanSlipAngle_ += (wheelRoadVeloLat - pace * tanSlipAngle_) * step;
    longitudinalSlip = differentialSlipRatio_ / gripMaterial_ * ideal.inverseRatio;
    lateralSlip = PseudoAtan(tanSlipAngle_) * -57.29578f / gripMaterial_ * ideal.inverseAngle;
    const float rho = std::sqrt(longitudinalSlip * longitudinalSlip + lateralSlip * lateralSlip);

    const float fastness = (std::abs(carController->veloKmh) - 35) * 0.0007f;
    gripMaterial_ = gripFactor * (gripMaterial + std::abs(lateralSlip) + fastness);

    // Both directions share the tyre's grip: each is asked as if all slip went its way, and gives its share.
    slipRatio = ideal.ratio * rho;
    slipAngle = ideal.angle * rho;
    const TyreCoefficients& t = coefficients_;
    const float z = load * 0.001f;
    const auto curve = [](float x, float bend, float shape) {
        return PseudoSin(shape * PseudoAtan(x + bend * (PseudoAtan(x) - x)));
    };

    const float peakAhead = t.b1 * z + t.b2;
    const float stiffAhead = (t.b3 * z + t.b4) * std::exp(-t.b5 * z) / (peakAhead * t.b0);
    const float ahead =
        z * peakAhead * gripMaterial_ * curve(stiffAhead * 100 * slipRatio, t.b6 * z * z + t.b7 * z + t.b8, t.b0);
    const float peakAside = t.a1 * z + t.a2;
    const float stiffAside = t.a3 * PseudoSin(2 * PseudoAtan(z * kInverseLoad)) / (t.a0 * peakAside * z);
    const float aside = z * peakAside * gripMaterial_ * curve(stiffAside * slipAngle, t.a6 * z + t.a7, t.a0);

    fx = ahead * longitudinalSlip / rho;
    fy = aside * lateralSlip / rho;
    if (std::isnan(fx)) fx = 0;  // without any slip, or without load
    if (std::isnan(fy)) fy = 0;
}

// Friction slows the wheel down to a stop, never beyond it.
void Wheel::SpinAgainst(float torque, float reaction, float friction) {
    const float change = Time::Delta() * multiplytotalRotationlInertia_;
    const float spin = angularVelocity + (torque - reaction) * change;
    absangularVelocity = std::abs(spin);
    angularVelocity = MoveTowards(spin, 0, friction * change);
}

}  // namespace game
