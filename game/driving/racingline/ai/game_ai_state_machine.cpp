#include "game/driving/racingline/ai/game_ai_state_machine.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/time.h"
#include "engine/physics/physics.h"
#include "game/driving/racingline/ai/vehicle_states.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;
using game::CarController;

namespace KRBRacingLine {
namespace {

constexpr float MAX_DECISION_DELTA = 0.25f, RECOVERY_RESET_GAP = 1, JUMP_CHECK_INTERVAL = 0.2f,
                JUMP_REACH_TIME = 3;                                           // seconds
constexpr float PROGRESS_STEP = 1, OFF_TRACK_MARGIN = 4, MIN_JUMP_REACH = 20;  // metres

float GearLimitedTopSpeed(const CarController& truck) {
    const game::Drivetrain& drive = *truck.drivetrain;
    return drive.maxRPM / (drive.gearRatios.back() * drive.finalDriveRatio) / 60 * 2 * std::numbers::pi_v<float> *
           truck.allWheels[0]->radius;
}

VehicleStateInfo Plan(CarController& truck, RacingLine& line, RacingLine& refereeLine, const AIDriverTuning& tuning) {
    const Abilities can{GearLimitedTopSpeed(truck), tuning.cornerGrip, tuning.planAccel, tuning.brakeDecel,
                        tuning.minTurnRadius};
    const SpeedProfile::Flight flight{tuning.brakeDecel * tuning.landingBrake, tuning.jumpLaunchScale,
                                      -Physics::Gravity().y};
    float grip = 0, lock = 1;
    for (const Ref<game::Wheel>& wheel : truck.allWheels) {
        grip += wheel->gripMaterial / float(truck.allWheels.size());
        lock = std::max(lock, wheel->maxSteeringAngle);
    }
    line.MeasureTrackWidth(&refereeLine);
    return {truck, line, tuning, can.topSpeed, SpeedProfile(line, can, PlanOffsets(line, can), flight), grip, lock};
}

}  // namespace

GameAIStateMachine::GameAIStateMachine(CarController& vehicle, RacingLine& racingLine, RacingLine& refereeLine,
                                       const AIDriverTuning& tuning)
    : state(Plan(vehicle, racingLine, refereeLine, tuning)),
      tracker(vehicle.GetTransform().Position(), racingLine),
      traffic(state),
      states(VehicleState::GetStates(state)) {}

Outputs GameAIStateMachine::GetOutputs() {
    state.now = Time::Now();
    const bool resumed = !lastDecisionTime || state.now - *lastDecisionTime > RECOVERY_RESET_GAP;
    state.deltaTime = std::min(float(state.now - lastDecisionTime.value_or(state.now)), MAX_DECISION_DELTA);
    lastDecisionTime = state.now;

    Sense();
    const float lateral = Dot(state.position - tracker.state.closestPoint, state.racingLine.Lateral(state.closestNodeIndex));
    traffic.UpdateTraffic(lateral);
    state.closestPointOnLine = state.Planned(tracker.state);
    UpdateRecovery(resumed, lateral);
    UpdateJumpLimit();

    VehicleState::ControlBase* chosen = states[0].get();
    float best = -kInfinity;
    for (const auto& candidate : states)
        if (const float score = candidate->GetScore(); score > best) best = score, chosen = candidate.get();
    return chosen->GetOutputs();
}

void GameAIStateMachine::Sense() {
    const CarController& truck = state.truck;
    const auto down = [&](std::size_t wheel) {
        return int(truck.allWheels[wheel] && truck.allWheels[wheel]->Enabled() && truck.allWheels[wheel]->onGroundDown);
    };
    state.position = truck.chassis->GetTransform().Position();
    state.forward = truck.chassis->GetTransform().Forward();
    state.previousVelocity = std::exchange(state.currentVelocity, truck.chassis->Velocity());
    state.frontWheelsDown = down(0) + down(1);
    state.rearWheelsDown = down(2) + down(3);
    state.previousThrottle = truck.inputController->throttle;
    state.previousSteering = truck.inputController->steering;

    tracker.Update(state.position);
    state.closestNodeIndex = tracker.state.closestInterpolatedNode;
    state.currentProgress = tracker.currentProgress;
}

void GameAIStateMachine::UpdateRecovery(bool resumed, float lateral) {
    const bool respawned = std::exchange(lastRespawnTime, state.truck.respawnTime) != state.truck.respawnTime;
    const bool onTrack = lateral >= -state.racingLine.CorridorLeft(state.closestNodeIndex) - OFF_TRACK_MARGIN &&
                         lateral <= state.racingLine.CorridorRight(state.closestNodeIndex) + OFF_TRACK_MARGIN;
    if (resumed || respawned) state.offTrackTime = 0;
    if (state.WheelsDown() > 0) state.offTrackTime = onTrack ? 0 : state.offTrackTime + state.deltaTime;
    if (resumed || respawned || (onTrack && state.currentProgress > bestProgress + PROGRESS_STEP)) {
        bestProgress = state.currentProgress;
        bestProgressTime = state.now;
    }
    state.lostTime = float(state.now - bestProgressTime);
}

// The highest speed from which he can still brake to that of the next lip.
void GameAIStateMachine::UpdateJumpLimit() {
    const auto here = std::size_t(state.closestNodeIndex);
    const std::vector<float>& arc = state.plan.arc;
    if (state.now >= nextJumpCheck && state.WheelsDown() > 0 && here + 1 < arc.size()) CheckNextLip();
    state.jumpSpeedLimit = cappedLip > here
                               ? std::sqrt(lipCap * lipCap + 2 * state.tuning.brakeDecel * (arc[cappedLip] - arc[here]))
                               : kInfinity;
}

void GameAIStateMachine::CheckNextLip() {
    const SpeedProfile& plan = state.plan;
    const auto here = std::size_t(state.closestNodeIndex);
    cappedLip = 0;
    nextJumpCheck = state.now + JUMP_CHECK_INTERVAL;
    const auto lip = std::ranges::upper_bound(plan.lips, here);
    if (lip == plan.lips.end() ||
        plan.arc[*lip] - plan.arc[here] > std::max(JUMP_REACH_TIME * state.Speed(), MIN_JUMP_REACH))
        return;

    const Vec3 heading = state.Speed() > 1 ? state.currentVelocity : state.forward;
    const float lateral = Dot(state.position - plan.planned[here], state.racingLine.Lateral(state.closestNodeIndex));
    lipCap = plan.LiveTakeoffSpeed(*lip, lateral, AngleSigned(plan.planned[here + 1] - plan.planned[here], heading));
    cappedLip = *lip;
}

void GameAIStateMachine::OnCompleteRace() { state.completionTime = Time::Now(); }

float GameAIStateMachine::PlannedSpeedAt(Vec3 position) const {
    return state.plan.speeds[std::size_t(state.racingLine.Path().GetPointOnSpline(position).closestInterpolatedNode)];
}

}  // namespace KRBRacingLine
