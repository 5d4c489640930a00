#include "game/driving/racingline/ai/control_base.h"

#include <algorithm>
#include <cmath>

#include "game/data/records/truck_asset.h"

using namespace engine;

namespace game {

Outputs ControlBase::GetOutputs() {
    return {CalculateDefaultAcceleration(), CalculateOverspeedBrake(), CalculateSteering()};
}

// ---- Pedals

// The lowest planned speed over the next moment.
float ControlBase::GetEffectiveTargetSpeed() const {
    const std::vector<float>& speeds = state_.plan.speeds;
    const Paths::Path& path = state_.racingLine.Path();
    int i = state_.closestNodeIndex;
    const float horizon = path.GetDistanceToInterpolatedNode(i) + state_.Speed() * tuning_.brakePredictTime;
    float target = speeds[std::size_t(i)];
    while (i + 1 < int(speeds.size()) && path.GetDistanceToInterpolatedNode(i) < horizon)
        target = std::min(target, speeds[std::size_t(++i)]);
    return std::min({target * tuning_.targetSpeedScale, state_.trafficSpeed, state_.jumpSpeedLimit, ReturnSpeed()});
}

// A truck that landed beside its way, or askew, must be slow enough for the bend that brings it back.
float ControlBase::ReturnSpeed() const {
    constexpr float kSlack = 1.2f;  // or the driver would brake in each bend, even when driving as planned
    const Vec3 way = state_.aim - state_.position;
    const float bend = 2 * std::sin(std::min(FlatAngle(state_.currentVelocity, way), 90.f) * kRadians) /
                       std::max(Length(RemoveY(way)), 1.f);
    return std::max(std::sqrt(kSlack * tuning_.cornerGrip / std::max(bend, 1e-4f)), 5.f);
}

float ControlBase::CalculateDefaultAcceleration() const {
    if (state_.WheelsDown() < 3) return tuning_.offGroundThrottle;
    return state_.Speed() < std::min(state_.maxVelocity, GetEffectiveTargetSpeed()) ? 1 : 0;
}

float ControlBase::CalculateOverspeedBrake() const {
    const float speed = state_.FlatSpeed();
    if (speed < 3 || state_.deltaTime <= 0) return 0;
    const float predicted =
        speed + (speed - Length(RemoveY(state_.previousVelocity))) / state_.deltaTime * tuning_.brakePredictTime;
    const float target = GetEffectiveTargetSpeed();
    return target < predicted ? Clamp01((predicted / target - 1) * tuning_.overspeedBrakeGain) : 0;
}

float ControlBase::GetDistanceLookAhead() const {
    const float stop = state_.Speed() * state_.Speed() / (2 * state_.averageFrictionCoefficient * 9.8f);
    return std::max(state_.ClosestNode().lookAhead, stop * tuning_.brakingLookAheadMargin);
}

float ControlBase::Difficulty() const { return state_.truck.truckInfo ? state_.truck.truckInfo->difficulty : 1; }

// ---- Steering

// How far ahead the driver aims: further at speed, less before a corner.
float ControlBase::AimDistance() const {
    return state_.ClosestNode().lookAhead * tuning_.lookAheadScale * (1 + state_.Speed() * tuning_.lookAheadPerSpeed) *
           (1 - 0.3f * GetUpcomingCornerFactor());
}

Vec3 ControlBase::AimPoint(float lookAheadDistance) const {
    return PlannedPointAt(state_.currentProgress + CapAimAtTurn(state_.currentProgress, lookAheadDistance));
}

// The driver steers less while the truck slides.
float ControlBase::SteeringTarget() const {
    const float sliding = 1 - std::abs(Alignment(state_.currentVelocity, state_.forward));
    return SteeringTowards(state_.aim) * (1 - sliding * tuning_.slideSteerDamping);
}

float ControlBase::SteeringTowards(Vec3 target) const {
    const float angle = AngleSigned(state_.forward, target - state_.position);
    const float gain = Lerp(1.f, tuning_.highSpeedSteerScale, state_.Speed() / tuning_.steerFadeSpeed);
    // The rate of turn that leads through the target on an arc, compared with the truck's present one.
    const float wantedYaw =
        std::sin(angle * kRadians) * 2 * state_.Speed() / std::max(FlatDistance(state_.position, target), 1.f);
    const float yawError = wantedYaw - state_.truck.chassis->Spin().y;
    return std::clamp(gain * angle / state_.maxSteeringLock + tuning_.steerYawDamping * yawError, -1.f, 1.f);
}

float ControlBase::CapAimAtTurn(float from, float aim) const {
    constexpr float kStep = 2;
    Vec3 previous = PlannedPointAt(from);
    const Vec3 first = PlannedPointAt(from + kStep) - previous;
    for (float ahead = kStep; ahead < aim; ahead += kStep) {
        const Vec3 point = PlannedPointAt(from + ahead);
        if (FlatAngle(first, point - std::exchange(previous, point)) > tuning_.aimMaxTurn) return ahead;
    }
    return aim;
}

// ---- What lies ahead and below

float ControlBase::TurnWithin(float metres) const {
    const Paths::Path& path = state_.racingLine.Path();
    return FlatAngle(path.GetPointOnSpline(state_.currentProgress).direction,
                     path.GetPointOnSpline(state_.currentProgress + metres).direction);
}

float ControlBase::GetUpcomingCornerFactor() const {
    return Clamp01(TurnWithin(state_.Speed() * tuning_.cornerScanTime) / 90);
}

float ControlBase::AngleToTargetPoint() const {
    return Angle(state_.forward, state_.racingLine.GetCurrentTargetPoint(state_.position, 5) - state_.position);
}

ControlBase::TerrainInfo ControlBase::GetTerrainInfo() const {
    const Vec3 normal = state_.truck.lastGroundNormal;
    return {normal.y > 0.7f && normal.y < 0.95f, Dot(normal, state_.forward) > 0.1f, normal.y < 0.7f};
}

}  // namespace game
