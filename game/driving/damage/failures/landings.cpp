// How a truck came down after a jump, and which of its parts that strains.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr double LandingMinAir = 0.18 - 1e-4;                         // seconds: nine steps, however they round
static constexpr float LandingMinSpeed = 5.5f, LandingSidewaysSpeed = 3.5f;  // m/s
static constexpr float LandingTurnedSteer = 0.3f;
static constexpr float LandingLevelPitch = 0.12f, LandingPitchedEnd = 0.3f;  // sines, as the next two
static constexpr float LandingRollTip = 0.12f, LandingAxleDownRoll = 0.35f;

void DamageController::TrackFlight(bool airborne, Vec3 velocity) {
    if (airborne) {
        _airTime += Time::Delta();
        _peakDescent = std::max(_peakDescent, -Dot(velocity, GetTransform().Up()));
        return;
    }
    if (_airTime >= LandingMinAir) EvaluateLanding(_peakDescent);
    _airTime = _peakDescent = 0;
}

TruckImpact DamageController::ImpactOfLanding(int corner, float speed) const {
    const Transform& truck = GetTransform();
    const Wheel* wheel = WheelAt(corner);
    const float edge = wheel ? std::abs(wheel->EdgeContact()) : 0;
    TruckImpact impact;
    impact.landing = true;
    impact.power = speed * kPowerPerSpeed;
    impact.wheelIndex = corner;
    impact.point = (wheel ? wheel->GetTransform() : truck).Position();
    impact.velocity = impact.pointVelocity = carController->back ? carController->back->Velocity() : Vec3();
    impact.normal = Vec3::Up();
    impact.steer = wheel ? std::abs(wheel->steering) : 0;
    impact.lateral = std::abs(Dot(impact.velocity, truck.Right()));
    impact.radialLoad = Clamp01(1 - 0.65f * edge);
    impact.axialLoad = Clamp01(std::max(edge, impact.lateral / 10));
    impact.longitudinalLoad = Clamp01(std::abs(Dot(impact.velocity, truck.Forward())) / 12);
    impact.offAxisLoad = Clamp01(std::max(impact.axialLoad, 0.8f * impact.steer));
    return impact;
}

void DamageController::EvaluateLanding(float speed) {
    using enum TruckFailureId;
    if (speed < LandingMinSpeed || !carController) return;
    const float pitch = GetTransform().Forward().y, roll = GetTransform().Right().y;
    const int axle = pitch > 0, side = roll >= 0;
    TruckImpact impact = ImpactOfLanding(2 * axle + side < int(wheels.size()) ? 2 * axle + side : 0, speed);
    hardDriving.AddImpact(impact.power);

    if (std::abs(pitch) > LandingPitchedEnd) {  // on its nose or its tail
        impact.axleIndex = axle;
        RouteLandingToCornerPair(impact, 2 * axle, 2 * axle + 1, {LinkRod, AxleBend, TireOff});
        Strain({ChassisTwist}, impact);
    } else if (impact.steer > LandingTurnedSteer) {
        Strain({LinkRod, LockedWheel, AxleBend, SteeringRack, ChassisTwist}, impact);
    } else if (std::abs(roll) <= LandingRollTip && impact.lateral <= LandingSidewaysSpeed) {  // flat
        Strain({TireDeflate, TireOff}, impact);
        RouteVerticalLandingToSuspension(impact, axle);
        if (std::abs(pitch) < LandingLevelPitch) RouteVerticalLandingToSuspension(impact, 1 - axle);
    } else {  // on one side, or sliding
        impact.axleStrike = std::abs(roll) > LandingAxleDownRoll;
        impact.axleIndex = impact.wheelIndex / 2;
        RouteLandingToCornerPair(impact, side, side + 2, {Suspension, TireDeflate, TireOff});
        Strain({LinkRod, AxleBend, SteeringRack, ChassisTwist}, impact);
    }
}

void DamageController::RouteLandingToCornerPair(TruckImpact impact, int first, int second, Kinds kinds) {
    for (const int corner : {first, second}) {
        if (corner >= int(wheels.size())) continue;
        impact.wheelIndex = corner;
        if (const Wheel* wheel = WheelAt(corner)) impact.point = wheel->GetTransform().Position();
        Strain(kinds, impact);
    }
}

void DamageController::RouteVerticalLandingToSuspension(TruckImpact impact, int axle) {
    using enum TruckFailureId;
    RouteLandingToCornerPair(impact, 2 * axle, 2 * axle + 1, {Suspension});
    impact.wheelIndex = 2 * axle;
    impact.axleIndex = axle;
    Strain({AxleOff, AxleBend}, impact);
}

}  // namespace game
