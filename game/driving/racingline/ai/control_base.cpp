#include "game/driving/racingline/ai/control_base.h"

#include <algorithm>
#include <cmath>

#include "game/data/records/truck_asset.h"

using namespace engine;

namespace VehicleState {

Outputs ControlBase::GetOutputs() {
    return {CalculateDefaultAcceleration(), CalculateOverspeedBrake(), CalculateSteering()};
}

// ---- Pedals

// The lowest of the plan over the next moment.
float ControlBase::GetEffectiveTargetSpeed() const {
    const std::vector<float>& speeds = state.plan.speeds;
    const Paths::Path& path = state.racingLine.Path();
    int i = state.closestNodeIndex;
    const float horizon = path.GetDistanceToInterpolatedNode(i) + state.Speed() * Tuning.brakePredictTime;
    float target = speeds[std::size_t(i)];
    while (i + 1 < int(speeds.size()) && path.GetDistanceToInterpolatedNode(i) < horizon)
        target = std::min(target, speeds[std::size_t(++i)]);
    return std::min({target * Tuning.targetSpeedScale, state.trafficSpeed, state.jumpSpeedLimit});
}

float ControlBase::CalculateDefaultAcceleration() const {
    if (state.WheelsDown() < 3) return Tuning.offGroundThrottle;
    return state.Speed() < std::min(state.maxVelocity, GetEffectiveTargetSpeed()) ? 1 : 0;
}

float ControlBase::CalculateOverspeedBrake() const {
    const float speed = state.FlatSpeed();
    if (speed < 3 || state.deltaTime <= 0) return 0;
    const float predicted =
        speed + (speed - Length(RemoveY(state.previousVelocity))) / state.deltaTime * Tuning.brakePredictTime;
    const float target = GetEffectiveTargetSpeed();
    return target < predicted ? Clamp01((predicted / target - 1) * Tuning.overspeedBrakeGain) : 0;
}

float ControlBase::GetDistanceLookAhead() const {
    const float stop = state.Speed() * state.Speed() / (2 * state.averageFrictionCoefficient * 9.8f);
    return std::max(state.ClosestNode().lookAhead, stop * Tuning.brakingLookAheadMargin);
}

float ControlBase::Difficulty() const { return state.truck.TruckInfo ? state.truck.TruckInfo->difficulty : 1; }

// ---- Steering

// He looks further ahead when he is fast, less far before a corner, and steers less while he slides.
float ControlBase::SteeringTarget() const {
    const float lookAhead = state.ClosestNode().lookAhead * Tuning.lookAheadScale *
                            (1 + state.Speed() * Tuning.lookAheadPerSpeed) * (1 - 0.3f * GetUpcomingCornerFactor());
    const float sliding = 1 - std::abs(Alignment(state.currentVelocity, state.forward));
    return CalculateSteeringInternal(lookAhead) * (1 - sliding * Tuning.slideSteerDamping);
}

float ControlBase::CalculateSteeringInternal(float lookAheadDistance) const {
    const Vec3 target = PlannedPointAt(state.currentProgress + CapAimAtTurn(state.currentProgress, lookAheadDistance));
    const float angle = AngleSigned(state.forward, target - state.position);
    const float gain = Lerp(1.f, Tuning.highSpeedSteerScale, state.Speed() / Tuning.steerFadeSpeed);
    // The turn of an arc through the target, against the turn that he has.
    const float wantedYaw =
        std::sin(angle * kRadians) * 2 * state.Speed() / std::max(FlatDistance(state.position, target), 1.f);
    const float yawError = wantedYaw - state.truck.chassis->Spin().y;
    return std::clamp(gain * angle / state.maxSteeringLock + Tuning.steerYawDamping * yawError, -1.f, 1.f);
}

float ControlBase::CapAimAtTurn(float from, float aim) const {
    constexpr float kStep = 2;
    Vec3 previous = PlannedPointAt(from);
    const Vec3 first = PlannedPointAt(from + kStep) - previous;
    for (float ahead = kStep; ahead < aim; ahead += kStep) {
        const Vec3 point = PlannedPointAt(from + ahead);
        if (FlatAngle(first, point - std::exchange(previous, point)) > Tuning.aimMaxTurn) return ahead;
    }
    return aim;
}

// ---- What lies ahead and below

float ControlBase::TurnWithin(float metres) const {
    const Paths::Path& path = state.racingLine.Path();
    return FlatAngle(path.GetPointOnSpline(state.currentProgress).direction,
                     path.GetPointOnSpline(state.currentProgress + metres).direction);
}

float ControlBase::GetUpcomingCornerFactor() const {
    return Clamp01(TurnWithin(state.Speed() * Tuning.cornerScanTime) / 90);
}

float ControlBase::AngleToTargetPoint() const {
    return Angle(state.forward, state.racingLine.GetCurrentTargetPoint(state.position, 5) - state.position);
}

ControlBase::TerrainInfo ControlBase::GetTerrainInfo() const {
    const Vec3 normal = state.truck.LastGroundNormal;
    return {normal.y > 0.7f && normal.y < 0.95f, Dot(normal, state.forward) > 0.1f, normal.y < 0.7f};
}

}  // namespace VehicleState
