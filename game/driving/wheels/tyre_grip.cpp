#include "game/driving/wheels/tyre_grip.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kBareRimMaxSpin = 140, kBareRimDrag = 60;  // rad/s, rad/s²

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

// 1 / the lateral coefficient for loads, which is the same for both axles.
static constexpr float kInverseLoad = 0.114f;

void TyreGrip::LoadTiresData(const std::string&) {
    const bool front = wheel_.wheelPos == WheelPos::FRONT_LEFT || wheel_.wheelPos == WheelPos::FRONT_RIGHT;
    coefficients_ = front ? kFrontTruckTyre : kRearTruckTyre;
    idealSlips_ = &FindIdealSlips(coefficients_, wheel_.gripMaterial);
    dampAbsRoadVelo_ = wheel_.cardynamics ? wheel_.cardynamics->dampAbsRoadVelo : 0;
}

void TyreGrip::UpdateTractionControl() {
    targetTorqueReduction = 1;
    isTCSActive = tractionControlEnabled && contact_.onGroundDown && differentialSlipRatio_ > tcsSlipThreshold &&
                  wheel_.driveTorque > 0;
    if (isTCSActive) {
        const float excess = Clamp01((differentialSlipRatio_ - tcsSlipThreshold) / (2 * tcsSlipThreshold));
        targetTorqueReduction = 1 + excess * (tcsMinTorqueMultiplier - 1);
    }
    tcsActiveTorqueReduction = Lerp(tcsActiveTorqueReduction, targetTorqueReduction, Time::Delta() * tcsResponseRate);
}

// The force between tread and ground for one ray, which carries this load.
Vec3 TyreGrip::RoadForce(float load, Vec3 groundNormal) {
    UpdateTractionControl();
    const bool held = tractionControlEnabled && wheel_.driveTorque > 0;
    const float torque = held ? wheel_.driveTorque * tcsActiveTorqueReduction * wheel_.driveTorqueScale : wheel_.driveTorque;
    rollingResistanceTorque_ = wheel_.rollingFrictionCoefficient * load * wheel_.radius;
    const float friction = 5 * wheel_.handbrakeFrictionTorque * wheel_.handbrake * wheel_.damageBrakeTorqueScale +
                           rollingResistanceTorque_ + wheel_.driveFrictionTorque + wheel_.wheelFrictionTorque;
    multiplytotalRotationlInertia_ = 1 / std::max(wheel_.rotationalInertia + wheel_.drivetrainInertia, 5.f);

    FindAxes(groundNormal);
    CalcForces(load);
    const bool spinning = wheel_.carController->isCyclone || wheel_.carController->isLastResort;
    contact_.fx *= wheel_.isFront || wheel_.fullLock || spinning ? 0.2f : 0.1f;
    allowedMultiply_ = spinning ? allowedMultiply_ + (0.15f - allowedMultiply_) * 6 * Time::Delta() : 0.3f;
    contact_.fy *= allowedMultiply_;

    SpinAgainst(torque, contact_.fx * wheel_.radius, friction);
    return (contact_.forwardNormal * contact_.fx + contact_.rightNormal * contact_.fy) * 2.7f;
}

void TyreGrip::FindAxes(Vec3 groundNormal) {
    const Pedals& pedals = wheel_.carController->pedals;
    const bool pulls = wheel_.carController->damageSteeringBias != 0 || wheel_.damageSteeringOffset != 0;
    if (wheel_.carController->isCyclone || wheel_.carController->isLastResort) contact_.rightNormal = wheel_.rightCyclone;
    else if (pedals.steering != 0 || pedals.rearSteering != 0 || pulls || wheel_.loopAssistZoneCount > 0)
        contact_.rightNormal = wheel_.right;
    else contact_.rightNormal = -contact_.flatRight;
    contact_.forwardNormal = Cross(contact_.rightNormal, groundNormal);
    contact_.wheelRoadVeloLat = Dot(contact_.rightNormal, contact_.groundVelocity);
    contact_.wheelRoadVelo = Dot(contact_.forwardNormal, contact_.groundVelocity);
}

void TyreGrip::CalcForces(float load) {
    const float step = Time::Delta();
    const IdealSlips::Entry ideal = idealSlips_ ? idealSlips_->At(load) : IdealSlips::Entry{};
    contact_.idealSlipRatio = ideal.ratio;
    contact_.idealSlipAngle = ideal.angle;

    // The slip follows the speeds with a delay that shrinks as the truck gets faster.
    contact_.wheelTireVelo = wheel_.angularVelocity * wheel_.radius;
    const float pace = std::max(std::abs(contact_.wheelRoadVelo), dampAbsRoadVelo_);
    differentialSlipRatio_ += (contact_.wheelTireVelo - contact_.wheelRoadVelo - pace * differentialSlipRatio_) * step;
    tanSlipAngle_ += (contact_.wheelRoadVeloLat - pace * tanSlipAngle_) * step;
    contact_.longitudinalSlip = differentialSlipRatio_ / gripMaterial_ * ideal.inverseRatio;
    contact_.lateralSlip = PseudoAtan(tanSlipAngle_) * -57.29578f / gripMaterial_ * ideal.inverseAngle;
    const float rho =
        std::sqrt(contact_.longitudinalSlip * contact_.longitudinalSlip + contact_.lateralSlip * contact_.lateralSlip);

    const float fastness = (std::abs(wheel_.carController->veloKmh) - 35) * 0.0007f;
    gripMaterial_ = wheel_.gripFactor * (wheel_.gripMaterial + std::abs(contact_.lateralSlip) + fastness);

    // Both directions share the tyre's grip: the force of each is worked out as if all slip went that way, then scaled by
    // its share.
    contact_.slipRatio = ideal.ratio * rho;
    contact_.slipAngle = ideal.angle * rho;
    const TyreCoefficients& t = coefficients_;
    const float z = load * 0.001f;
    const auto curve = [](float x, float bend, float shape) {
        return PseudoSin(shape * PseudoAtan(x + bend * (PseudoAtan(x) - x)));
    };

    const float peakAhead = t.b1 * z + t.b2;
    const float stiffAhead = (t.b3 * z + t.b4) * std::exp(-t.b5 * z) / (peakAhead * t.b0);
    const float ahead =
        z * peakAhead * gripMaterial_ * curve(stiffAhead * 100 * contact_.slipRatio, t.b6 * z * z + t.b7 * z + t.b8, t.b0);
    const float peakAside = t.a1 * z + t.a2;
    const float stiffAside = t.a3 * PseudoSin(2 * PseudoAtan(z * kInverseLoad)) / (t.a0 * peakAside * z);
    const float aside = z * peakAside * gripMaterial_ * curve(stiffAside * contact_.slipAngle, t.a6 * z + t.a7, t.a0);

    contact_.fx = ahead * contact_.longitudinalSlip / rho;
    contact_.fy = aside * contact_.lateralSlip / rho;
    if (std::isnan(contact_.fx)) contact_.fx = 0;  // without any slip, or without load
    if (std::isnan(contact_.fy)) contact_.fy = 0;
}

// Friction slows the wheel down to a stop, never beyond it.
void TyreGrip::SpinAgainst(float torque, float reaction, float friction) {
    const float change = Time::Delta() * multiplytotalRotationlInertia_;
    const float spin = wheel_.angularVelocity + (torque - reaction) * change;
    contact_.absangularVelocity = std::abs(spin);
    wheel_.angularVelocity = MoveTowards(spin, 0, friction * change);
}

// What the wheel gains in spin, the truck gets the other way round: throttle lifts the nose, the brake drops it.
void TyreGrip::SpinInAir() {
    const float friction = 2 * wheel_.handbrakeFrictionTorque * wheel_.handbrake + rollingResistanceTorque_ +
                           wheel_.driveFrictionTorque + wheel_.wheelFrictionTorque;
    const float before = wheel_.angularVelocity;
    SpinAgainst(wheel_.driveTorque, 0, friction);
    const float gained = wheel_.rotationalInertia * (wheel_.angularVelocity - before);
    if (wheel_.cardynamics->airborne)
        wheel_.body->AddTorque(wheel_.carController->GetTransform().Right() * (-wheel_.cardynamics->pedalsTurn * gained),
                               Push::Impulse);
}

void TyreGrip::SpinBareRim() {
    const float step = Time::Delta(), inertia = wheel_.rotationalInertia + wheel_.drivetrainInertia;
    if (inertia > 0) wheel_.angularVelocity += wheel_.driveTorque * step / inertia;
    wheel_.angularVelocity = std::clamp(wheel_.angularVelocity, -kBareRimMaxSpin, kBareRimMaxSpin);
    wheel_.angularVelocity = MoveTowards(wheel_.angularVelocity, 0, kBareRimDrag * step);
    wheel_.damageDustIntensity = std::clamp((std::abs(wheel_.angularVelocity) - 6) / 39, 0.f, 1.f);
}

}  // namespace game
