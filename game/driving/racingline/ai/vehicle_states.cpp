#include "game/driving/racingline/ai/vehicle_states.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/core/random.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {
namespace {

constexpr float kAfterRespawn = 2;  // seconds in which nobody counts as stuck

float InverseLerp(float low, float high, float value) { return low == high ? 0 : Clamp01((value - low) / (high - low)); }

// How long a condition has held without a break.
struct Lasting {
    float seconds = 0;
    float Update(bool isSo, const VehicleStateInfo& state) { return seconds = isSo ? seconds + state.deltaTime : 0; }
};

// ---- On the track

struct CruiseState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        return state_.WheelsDown() >= 3 && GetUpcomingCornerFactor() <= tuning_.cruiseCornerLimit &&
                       AngleToTargetPoint() < tuning_.cruiseMaxAngle
                   ? 1.5f
                   : 0;
    }
};

struct ApproachingCorner : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        if (GetUpcomingCornerFactor() < 0.15f) return 0;
        const float angle = TurnWithin(GetDistanceLookAhead() * tuning_.approachLookAheadScale);
        return std::min(InverseLerp(tuning_.approachMinAngle, 360, angle) * tuning_.approachScoreGain, 2.5f);
    }
    Outputs GetOutputs() override {
        Outputs outputs = ControlBase::GetOutputs();
        const TerrainInfo terrain = GetTerrainInfo();
        outputs.brake *= terrain.isDownhill ? 1.3f : terrain.isBanked ? 0.8f : 1;
        return outputs;
    }
};

struct CornerSlightState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        const float effort = LookAheadDot() >= 0.93f ? Effort() : 0;
        return effort > 0.1f && effort <= 0.3f ? 2 : 0;
    }

    float Effort() const { return std::abs(SteeringTowards(AimPoint(GetDistanceLookAhead()))); }
    float LookAheadDot() const {
        const Vec3 far =
            state_.racingLine.Path().GetPointOnSpline(state_.currentProgress + 3 * GetDistanceLookAhead()).closestPoint;
        return Alignment(far - state_.position, state_.forward);
    }
};

// In slow corners the rear wheels help.
struct CornerState : CornerSlightState {
    using CornerSlightState::CornerSlightState;
    float GetScore() override { return LookAheadDot() >= 0.1f && LookAheadDot() <= 0.93f && Effort() > 0.3f ? 3 : 0; }
    Outputs GetOutputs() override {
        Outputs outputs = ControlBase::GetOutputs();
        const bool isSlow = state_.plan.speeds[std::size_t(state_.closestNodeIndex)] <= tuning_.driftMaxCornerSpeed;
        if (isSlow && state_.WheelsDown() > 2 && state_.Speed() >= 6 &&
            FlatAngle(state_.currentVelocity, state_.forward) <= tuning_.driftMaxSlip)
            outputs.rearSteering = std::copysign(tuning_.driftRearSteer, state_.previousSteering) *
                                   Clamp01((std::abs(state_.previousSteering) - 0.3f) * 2);
        return outputs;
    }
};

struct ClimbBoost : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        return stuckTime.Update(state_.Speed() < 2 && GetTerrainInfo().isSteepSlope && state_.WheelsDown() > 2, state_) >
                       0.3f
                   ? 1
                   : 0;
    }
    Outputs GetOutputs() override { return {CalculateDefaultAcceleration(), 0, CalculateSteering()}; }
    Lasting stuckTime;
};

// ---- With wheels in the air

struct RearWheelsOffGround : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        return airTime.Update(state_.rearWheelsDown <= 1 && state_.frontWheelsDown >= 1, state_) > 0.5f ? 1 : 0;
    }
    Outputs GetOutputs() override { return {0.95f * CalculateDefaultAcceleration(), 0.5f, CalculateSteering()}; }
    Lasting airTime;
};

struct FrontWheelsOffGround : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        return airTime.Update(state_.frontWheelsDown <= 1 && state_.rearWheelsDown >= 1, state_) > 0.3f ? 1 : 0;
    }
    Outputs GetOutputs() override {
        return {CalculateDefaultAcceleration() * Lerp(0.7f, 0.3f, airTime.seconds / 0.3f), 0.5f, CalculateSteering()};
    }
    Lasting airTime;
};

struct AirborneState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override { return airTime.Update(state_.WheelsDown() == 0, state_) > 0.1f ? 1.5f : 0; }
    Outputs GetOutputs() override {
        return {state_.FlatSpeed() > GetEffectiveTargetSpeed() ? 0 : tuning_.airThrottle, 0,
                Smoothed(SteeringTarget() * tuning_.airSteerScale)};
    }
    Lasting airTime;
};

// ---- Out of shape

struct SlippingState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        slip = 0;
        for (int wheel = 0; wheel < 4; wheel++) slip += state_.truck.wheels->GetSlip(wheel);
        const bool spins = slip > tuning_.slipLimit && state_.Speed() < 8;
        const bool drifts = Alignment(state_.currentVelocity, state_.forward) < tuning_.driftAlignment && state_.Speed() > 3;
        return spins || drifts ? 1.8f + 0.7f * Severity() : 0;
    }
    Outputs GetOutputs() override {
        const TerrainInfo terrain = GetTerrainInfo();
        const float toLine =
            AngleSigned(state_.forward, state_.closestPointOnLine - state_.position) / state_.maxSteeringLock;
        return {tuning_.slipThrottle * (1 - 0.5f * Severity()) *
                    (terrain.isSteepSlope ? 0.8f
                     : terrain.isBanked   ? 1.1f
                                          : 1),
                slip > 1.5f * tuning_.slipLimit ? 0.2f : 0,
                (AngleSigned(state_.forward, state_.currentVelocity) >= 0 ? -0.3f : 0.3f) + std::clamp(toLine, -0.2f, 0.2f)};
    }
    float Severity() const { return Clamp01(slip / (2 * tuning_.slipLimit)); }
    float slip = 0;
};

struct LostControlState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        const TerrainInfo terrain = GetTerrainInfo();
        const float least = terrain.isSteepSlope || terrain.isBanked ? 0.3f : 0.5f;
        if (state_.Speed() < 3 || Alignment(state_.currentVelocity, state_.forward) >= least) return 0;
        const bool twoWheels = state_.frontWheelsDown < 2 && state_.rearWheelsDown < 2 && state_.WheelsDown() > 0;
        return twoWheels || AngleToTargetPoint() > 45 ? 1.8f : 0;
    }
    Outputs GetOutputs() override {
        return {Clamp01(state_.ClosestNode().targetSpeed * 5 / 18 - state_.Speed()) * 0.6f * Difficulty(), 0.15f,
                CalculateSteering()};
    }
};

struct WrongWayState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        away = FlatDistance(state_.position, state_.closestPointOnLine);
        angle = AngleSigned(state_.forward,
                            away < 8 ? state_.ClosestNode().forward : state_.closestPointOnLine - state_.position);
        if (correctionTime.Update(away >= 10 || std::abs(angle) >= tuning_.wrongWayAngle, state_) == 0 && away < 10)
            return 0;
        const float turned = InverseLerp(tuning_.wrongWayAngle, 180, std::abs(angle)) * Clamp01(2 * correctionTime.seconds);
        return 2 * std::max(InverseLerp(8, 20, away), turned);
    }
    Outputs GetOutputs() override {
        const float turned = std::abs(angle), speed = state_.Speed();
        const float wanted = away < 15 && turned < 45 ? 14 : turned > 90 ? 5 : 10;
        return {.accelerator =
                    speed<wanted ? std::max(0.8f * (wanted - speed) / wanted * Difficulty(), 0.4f) : 0.3f, .brake = speed>(
                        turned > 90 ? 6 : 12)
                        ? 0.4f
                        : 0,
                .steering = std::clamp(angle / 90, -1.f, 1.f),
                .handbrake = speed < 4 && turned > 120 ? 1.f : 0};
    }
    Lasting correctionTime;
    float away = 0, angle = 0;
};

// ---- Stuck

struct FlippedState : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        const Transform& chassis = state_.truck.chassis->GetTransform();
        const bool upsideDown = chassis.Up().y < 0.3f;
        const bool flipped = state_.Speed() < 0.5f && (upsideDown || std::abs(chassis.Right().y) > 0.5f);
        totalFlippedTime.Update(flipped, state_);
        if (upsideDown || !flipped) upsideDownTime.Update(flipped, state_);
        return flipped ? 4 : 0;
    }
    Outputs GetOutputs() override {
        return {.accelerator = Random::Shared().Range(0.f, 0.3f),
                .respawn = upsideDownTime.seconds > tuning_.flippedRespawnTime || totalFlippedTime.seconds > 1.5f};
    }
    Lasting upsideDownTime, totalFlippedTime;
};

// A wall lies between the truck's axles.
struct StuckOnWall : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override {
        if (state_.previousThrottle <= 0 || state_.FlatSpeed() >= 1 || state_.SinceRespawn() <= 3) return 0;
        const Vec3 back = state_.truck.back->GetTransform().Position(),
                   way = state_.truck.front->GetTransform().Position() - back;
        return Physics::Raycast({back, way}, Length(way), {.layers = wallLayerMask, .except = &state_.truck.GetObject()})
                   ? 2.1f
                   : 0;
    }
    Outputs GetOutputs() override { return {.steering = Smoothed(-SteeringTarget()), .respawn = true}; }
    const uint32_t wallLayerMask = Layers::Mask({"Wall", "Default"});
};

struct StuckState : ControlBase {
    using ControlBase::ControlBase;

    // Whether the truck has hardly moved for so long, since it last became slow.
    bool CheckStuck(float requiredStuckTime) {
        constexpr float MaxStuckVelocity = 2;
        if (state_.WheelsDown() == 0) return false;
        if (!stuckStartTime) {
            if (state_.Speed() < MaxStuckVelocity) stuckStartTime = state_.now, stuckStartPos = state_.position;
            return false;
        }
        const float moved = FlatDistance(state_.position, stuckStartPos), limit = MaxStuckVelocity * requiredStuckTime;
        const bool isDue = state_.now - *stuckStartTime > requiredStuckTime;
        if (moved > (isDue ? limit : 2 * limit)) stuckStartTime.reset();
        return stuckStartTime && isDue;
    }
    std::optional<double> stuckStartTime;
    Vec3 stuckStartPos;
};

// A truck that brakes at rest drives backwards.
struct ReverseState : StuckState {
    using StuckState::StuckState;
    static constexpr float kLasts = 3;  // seconds of driving backwards, and at least as many until the next time

    float GetScore() override {
        timeout = std::max(timeout - state_.deltaTime, 0.f);
        reverseTime = std::max(reverseTime - state_.deltaTime, 0.f);
        const bool stuck = CheckStuck(tuning_.reverseStuckTime);
        if (!stuckStartTime) isStuck = false;
        if (state_.SinceRespawn() <= kAfterRespawn) return 0;
        if (stuck && timeout == 0 && !std::exchange(isStuck, true)) reverseTime = kLasts;
        if (kLasts - reverseTime <= 1 && Alignment(state_.ClosestNode().forward, state_.forward) >= 0.9f) reverseTime = 0;
        if (reverseTime == 0) return 0;
        timeout = kLasts;
        return 2;
    }
    Outputs GetOutputs() override { return {0, 1, Smoothed(-SteeringTarget())}; }
    float reverseTime = 0, timeout = kLasts;
    bool isStuck = false;
};

struct RespawnState : StuckState {
    using StuckState::StuckState;
    float GetScore() override {
        const bool hopeless = CheckStuck(tuning_.respawnStuckTime) || state_.lostTime > tuning_.lostRespawnTime ||
                              state_.offTrackTime > tuning_.offTrackRespawnTime;
        return hopeless && state_.SinceRespawn() > kAfterRespawn ? 5 : 0;
    }
    Outputs GetOutputs() override { return {.accelerator = 1, .brake = 1, .respawn = true}; }
};

// ---- After the finish: the truck rolls on for a moment, unless something is in the way.

struct EndRace : ControlBase {
    using ControlBase::ControlBase;
    float GetScore() override { return state_.completionTime != 0 ? kInfinity : 0; }
    Outputs GetOutputs() override {
        const bool rolls = !hasDetectedObstacle && state_.now - state_.completionTime <= 2;
        hasDetectedObstacle = hasDetectedObstacle || DetectObstacles(state_.position + state_.forward * 3);
        return {.accelerator = rolls ? state_.previousThrottle : 0,
                .steering = CalculateSteering(),
                .handbrake = float(hasDetectedObstacle)};
    }
    bool DetectObstacles(Vec3 from) const {
        const auto hit = Physics::Sweep(Volume::Ball(from, 1), state_.currentVelocity, 7,
                                        {.layers = seen, .except = &state_.truck.GetObject()});
        if (!hit) return false;
        const float far = FlatDistance(hit->point, from), rise = hit->point.y - from.y;
        const float slope = std::atan2(std::abs(rise), far) / kRadians;
        return hit->HitBody() || far < 0.1f || slope > 35 || (slope > 25 && rise < -1);
    }
    const uint32_t seen = ~Layers::Mask({"Truck", "LevelBounds"});
    bool hasDetectedObstacle = false;
};

template <class... State> std::vector<std::unique_ptr<ControlBase>> OneOfEach(const VehicleStateInfo& state) {
    std::vector<std::unique_ptr<ControlBase>> states;
    (states.push_back(std::make_unique<State>(state)), ...);
    return states;
}

}  // namespace

std::vector<std::unique_ptr<ControlBase>> GetStates(const VehicleStateInfo& state) {
    return OneOfEach<CruiseState, SlippingState, StuckOnWall, RearWheelsOffGround, FrontWheelsOffGround, WrongWayState,
                     FlippedState, LostControlState, ReverseState, AirborneState, CornerState, CornerSlightState,
                     RespawnState, EndRace, ApproachingCorner, ClimbBoost>(state);
}

}  // namespace game
