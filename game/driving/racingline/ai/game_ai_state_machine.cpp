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
using game::TruckRoot;

namespace game {
namespace {

constexpr float MAX_DECISION_DELTA = 0.25f, RECOVERY_RESET_GAP = 1, JUMP_CHECK_INTERVAL = 0.2f,
                JUMP_REACH_TIME = 3;                                           // seconds
constexpr float PROGRESS_STEP = 1, OFF_TRACK_MARGIN = 4, MIN_JUMP_REACH = 20;  // metres

float GearLimitedTopSpeed(const TruckRoot& truck) {
    const Drivetrain& drive = *truck.drivetrain;
    return drive.maxRPM / (drive.gearRatios.back() * drive.finalDriveRatio) / 60 * 2 * std::numbers::pi_v<float> *
           truck.allWheels[0]->radius;
}

VehicleStateInfo Plan(TruckRoot& truck, RacingLine& line, RacingLine& refereeLine, const AIDriverTuning& tuning) {
    const Abilities can{GearLimitedTopSpeed(truck), tuning.cornerGrip, tuning.planAccel, tuning.brakeDecel,
                        tuning.minTurnRadius};
    const SpeedProfile::Flight flight{tuning.brakeDecel * tuning.landingBrake, tuning.jumpLaunchScale,
                                      -Physics::Gravity().y};
    float grip = 0, lock = 1;
    for (const Ref<Wheel>& wheel : truck.allWheels) {
        grip += wheel->gripMaterial / float(truck.allWheels.size());
        lock = std::max(lock, wheel->maxSteeringAngle);
    }
    line.MeasureTrackWidth(&refereeLine);
    return {truck, line, tuning, can.topSpeed, SpeedProfile(line, can, PlanOffsets(line, can), flight), grip, lock};
}

}  // namespace

GameAIStateMachine::GameAIStateMachine(TruckRoot& vehicle, RacingLine& racingLine, RacingLine& refereeLine,
                                       const AIDriverTuning& tuning)
    : state_(Plan(vehicle, racingLine, refereeLine, tuning)),
      tracker_(vehicle.GetTransform().Position(), racingLine),
      traffic_(state_),
      states_(GetStates(state_)) {}

Outputs GameAIStateMachine::GetOutputs() {
    state_.now = Time::Now();
    const bool resumed = !lastDecisionTime_ || state_.now - *lastDecisionTime_ > RECOVERY_RESET_GAP;
    state_.deltaTime = std::min(float(state_.now - lastDecisionTime_.value_or(state_.now)), MAX_DECISION_DELTA);
    lastDecisionTime_ = state_.now;

    Sense();
    const float lateral =
        Dot(state_.position - tracker_.state.closestPoint, state_.racingLine.Lateral(state_.closestNodeIndex));
    traffic_.UpdateTraffic(lateral);
    state_.closestPointOnLine = state_.Planned(tracker_.state);
    UpdateRecovery(resumed, lateral);
    UpdateJumpLimit();

    ControlBase* chosen = states_[0].get();
    float best = -kInfinity;
    for (const auto& candidate : states_)
        if (const float score = candidate->GetScore(); score > best) best = score, chosen = candidate.get();
    state_.aim = chosen->AimPoint();
    Outputs outputs = chosen->GetOutputs();
    if (state_.WheelsDown() == 0 && !outputs.respawn) FlyLevel(outputs);
    return outputs;
}

// In the air the throttle lifts the nose and the brake drops it. Wheels not straight on landing would throw the truck off.
void GameAIStateMachine::FlyLevel(Outputs& outputs) const {
    constexpr float kAhead = 0.4f, kWanted = 4;  // seconds, degrees
    // Degrees off that at which a pedal helps. Who lands with wheels that the brake has stopped loses half of their speed.
    constexpr float kTooLow = 6, kTooHigh = 12;
    const Transform& chassis = state_.truck.chassis->GetTransform();
    const float rate = -chassis.DirectionToLocal(state_.truck.chassis->Spin()).x;
    const float nose = (std::asin(std::clamp(chassis.Forward().y, -1.f, 1.f)) + kAhead * rate) / kRadians - kWanted;
    outputs.accelerator = nose < -kTooLow;
    outputs.brake = nose > kTooHigh;
    const float most = state_.tuning.airSteerScale;
    outputs.steering = std::clamp(outputs.steering, -most, most);
}

void GameAIStateMachine::Sense() {
    const TruckRoot& truck = state_.truck;
    const auto down = [&](std::size_t wheel) {
        return int(truck.allWheels[wheel] && truck.allWheels[wheel]->Enabled() &&
                   truck.allWheels[wheel]->contact.onGroundDown);
    };
    state_.position = truck.chassis->GetTransform().Position();
    state_.forward = truck.chassis->GetTransform().Forward();
    state_.previousVelocity = std::exchange(state_.currentVelocity, truck.chassis->Velocity());
    state_.frontWheelsDown = down(0) + down(1);
    state_.rearWheelsDown = down(2) + down(3);
    state_.previousThrottle = truck.inputController->throttle;
    state_.previousSteering = truck.inputController->steering;

    tracker_.Update(state_.position);
    state_.closestNodeIndex = tracker_.state.closestInterpolatedNode;
    state_.currentProgress = tracker_.currentProgress;
}

void GameAIStateMachine::UpdateRecovery(bool resumed, float lateral) {
    const bool respawned = std::exchange(lastRespawnTime_, state_.truck.respawnTime) != state_.truck.respawnTime;
    const bool onTrack = lateral >= -state_.racingLine.CorridorLeft(state_.closestNodeIndex) - OFF_TRACK_MARGIN &&
                         lateral <= state_.racingLine.CorridorRight(state_.closestNodeIndex) + OFF_TRACK_MARGIN;
    if (resumed || respawned) state_.offTrackTime = 0;
    if (state_.WheelsDown() > 0) state_.offTrackTime = onTrack ? 0 : state_.offTrackTime + state_.deltaTime;
    if (resumed || respawned || (onTrack && state_.currentProgress > bestProgress_ + PROGRESS_STEP)) {
        bestProgress_ = state_.currentProgress;
        bestProgressTime_ = state_.now;
    }
    state_.lostTime = float(state_.now - bestProgressTime_);
}

// The highest speed from which the driver can still brake to that of the next lip.
void GameAIStateMachine::UpdateJumpLimit() {
    const auto here = std::size_t(state_.closestNodeIndex);
    const std::vector<float>& arc = state_.plan.arc;
    if (state_.now >= nextJumpCheck_ && state_.WheelsDown() > 0 && here + 1 < arc.size()) CheckNextLip();
    state_.jumpSpeedLimit = cappedLip_ > here
                                ? std::sqrt(lipCap_ * lipCap_ + 2 * state_.tuning.brakeDecel * (arc[cappedLip_] - arc[here]))
                                : kInfinity;
}

void GameAIStateMachine::CheckNextLip() {
    const SpeedProfile& plan = state_.plan;
    const auto here = std::size_t(state_.closestNodeIndex);
    cappedLip_ = 0;
    nextJumpCheck_ = state_.now + JUMP_CHECK_INTERVAL;
    const auto lip = std::ranges::upper_bound(plan.lips, here);
    if (lip == plan.lips.end() ||
        plan.arc[*lip] - plan.arc[here] > std::max(JUMP_REACH_TIME * state_.Speed(), MIN_JUMP_REACH))
        return;

    const Vec3 heading = state_.Speed() > 1 ? state_.currentVelocity : state_.forward;
    const float lateral = Dot(state_.position - plan.planned[here], state_.racingLine.Lateral(state_.closestNodeIndex));
    lipCap_ = plan.LiveTakeoffSpeed(*lip, lateral, AngleSigned(plan.planned[here + 1] - plan.planned[here], heading));
    cappedLip_ = *lip;
}

void GameAIStateMachine::OnCompleteRace() { state_.completionTime = Time::Now(); }

float GameAIStateMachine::PlannedSpeedAt(Vec3 position) const {
    return state_.plan.speeds[std::size_t(state_.racingLine.Path().GetPointOnSpline(position).closestInterpolatedNode)];
}

}  // namespace game
