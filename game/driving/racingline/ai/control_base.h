#pragma once

#include "game/driving/racingline/ai/outputs.h"
#include "game/driving/racingline/ai/vehicle_state_info.h"

namespace game {

// One way to drive, with skills that all states share. At each decision, every state is asked for its score, which also
// updates its timers. The highest one drives.
class ControlBase {
public:
    explicit ControlBase(const VehicleStateInfo& state) : state_(state), tuning_(state.tuning) {}
    virtual ~ControlBase() = default;

    virtual float GetScore() = 0;
    virtual Outputs GetOutputs();                              // follows the plan
    Vec3 AimPoint() const { return AimPoint(AimDistance()); }  // takes long: VehicleStateInfo::aim keeps it

protected:
    // ---- Pedals ----
    float GetEffectiveTargetSpeed() const;
    float CalculateDefaultAcceleration() const;
    float CalculateOverspeedBrake() const;
    float GetDistanceLookAhead() const;  // the distance that the driver needs to stop
    float Difficulty() const;

    // ---- Steering: -1 is left ----
    float CalculateSteering() const { return Smoothed(SteeringTarget()); }
    float Smoothed(float target) const { return engine::Lerp(state_.previousSteering, target, tuning_.steeringSmoothing); }
    float SteeringTarget() const;
    float SteeringTowards(Vec3 target) const;
    Vec3 AimPoint(float lookAheadDistance) const;

    // ---- What lies ahead and below ----
    float TurnWithin(float metres) const;   // degrees that the line turns
    float GetUpcomingCornerFactor() const;  // 1: a right angle within the next seconds
    float AngleToTargetPoint() const;       // degrees between the nose and the line just ahead

    struct TerrainInfo {
        bool isBanked, isDownhill, isSteepSlope;
    };
    TerrainInfo GetTerrainInfo() const;

    const VehicleStateInfo& state_;
    const AIDriverTuning& tuning_;

private:
    Vec3 PlannedPointAt(float progress) const { return state_.Planned(state_.racingLine.Path().GetPointOnSpline(progress)); }
    float ReturnSpeed() const;
    float AimDistance() const;
    float CapAimAtTurn(float from, float aim) const;
};

}  // namespace game
