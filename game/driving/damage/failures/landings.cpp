// How a truck came down after a jump, and which of its parts that strains.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr double LandingMinAir = 0.18 - 1e-4;                         // seconds: nine steps, however they round
static constexpr float LandingMinSpeed = 5.5f, LandingSidewaysSpeed = 3.5f;  // m/s
static constexpr float LandingTurnedSteer = 0.3f;
static constexpr float LandingLevelPitch = 0.12f, LandingPitchedEnd = 0.3f;  // sines of angles, as are the next two
static constexpr float LandingRollTip = 0.12f, LandingAxleDownRoll = 0.35f;

void StrainSensors::TrackFlight(bool airborne, Vec3 velocity) {
    if (airborne) {
        airTime_ += Time::Delta();
        peakDescent_ = std::max(peakDescent_, -Dot(velocity, truck_.GetTransform().Up()));
        return;
    }
    if (airTime_ >= LandingMinAir) EvaluateLanding(peakDescent_);
    airTime_ = peakDescent_ = 0;
}

TruckImpact StrainSensors::ImpactOfLanding(int corner, float speed) const {
    const Transform& truck = truck_.GetTransform();
    const Wheel* wheel = truck_.WheelAt(corner);
    const float edge = wheel ? std::abs(wheel->EdgeContact()) : 0;
    TruckImpact impact;
    impact.landing = true;
    impact.power = speed * FailureBoard::kPowerPerSpeed;
    impact.wheelIndex = corner;
    impact.point = (wheel ? wheel->GetTransform() : truck).Position();
    impact.velocity = impact.pointVelocity = truck_.carController->back ? truck_.carController->back->Velocity() : Vec3();
    impact.normal = Vec3::Up();
    impact.steer = wheel ? std::abs(wheel->steering) : 0;
    impact.lateral = std::abs(Dot(impact.velocity, truck.Right()));
    impact.radialLoad = Clamp01(1 - 0.65f * edge);
    impact.axialLoad = Clamp01(std::max(edge, impact.lateral / 10));
    impact.longitudinalLoad = Clamp01(std::abs(Dot(impact.velocity, truck.Forward())) / 12);
    impact.offAxisLoad = Clamp01(std::max(impact.axialLoad, 0.8f * impact.steer));
    return impact;
}

void StrainSensors::EvaluateLanding(float speed) {
    using enum TruckFailureId;
    if (speed < LandingMinSpeed || !truck_.carController) return;
    const float pitch = truck_.GetTransform().Forward().y, roll = truck_.GetTransform().Right().y;
    const int axle = pitch > 0, side = roll >= 0;
    TruckImpact impact = ImpactOfLanding(2 * axle + side < int(truck_.wheels.size()) ? 2 * axle + side : 0, speed);
    board_.AddImpact(impact.power);

    if (std::abs(pitch) > LandingPitchedEnd) {  // the truck has landed on its nose or its tail
        impact.axleIndex = axle;
        RouteLandingToCornerPair(impact, 2 * axle, 2 * axle + 1, {LinkRod, AxleBend, TireOff});
        board_.Strain({ChassisTwist}, impact);
    } else if (impact.steer > LandingTurnedSteer) {
        board_.Strain({LinkRod, LockedWheel, AxleBend, SteeringRack, ChassisTwist}, impact);
    } else if (std::abs(roll) <= LandingRollTip && impact.lateral <= LandingSidewaysSpeed) {  // the truck has landed flat
        board_.Strain({TireDeflate, TireOff}, impact);
        RouteVerticalLandingToSuspension(impact, axle);
        if (std::abs(pitch) < LandingLevelPitch) RouteVerticalLandingToSuspension(impact, 1 - axle);
    } else {  // the truck has landed on one side, or is sliding
        impact.axleStrike = std::abs(roll) > LandingAxleDownRoll;
        impact.axleIndex = impact.wheelIndex / 2;
        RouteLandingToCornerPair(impact, side, side + 2, {Suspension, TireDeflate, TireOff});
        board_.Strain({LinkRod, AxleBend, SteeringRack, ChassisTwist}, impact);
    }
}

void StrainSensors::RouteLandingToCornerPair(TruckImpact impact, int first, int second, FailureBoard::Kinds kinds) {
    for (const int corner : {first, second}) {
        if (corner >= int(truck_.wheels.size())) continue;
        impact.wheelIndex = corner;
        if (const Wheel* wheel = truck_.WheelAt(corner)) impact.point = wheel->GetTransform().Position();
        board_.Strain(kinds, impact);
    }
}

void StrainSensors::RouteVerticalLandingToSuspension(TruckImpact impact, int axle) {
    using enum TruckFailureId;
    RouteLandingToCornerPair(impact, 2 * axle, 2 * axle + 1, {Suspension});
    impact.wheelIndex = 2 * axle;
    impact.axleIndex = axle;
    board_.Strain({AxleOff, AxleBend}, impact);
}

}  // namespace game
