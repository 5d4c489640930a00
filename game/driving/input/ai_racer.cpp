#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kStepBack = 15;  // metres, for each respawn that did not help

InputAIStateMachine::InputAIStateMachine() { isBase = false, isAI = true; }

void InputAIStateMachine::Initialise(TruckRoot& car, RacingLine& racingLine, RacingLine& refereeLine, float length) {
    dragRacingLine = &racingLine;
    trackLength = length;
    blocked = isInit = false;
    aiStateMachine = std::make_unique<GameAIStateMachine>(car, racingLine, refereeLine, tuning_);
}

void InputAIStateMachine::DeInitialise(TruckRoot&) {
    aiStateMachine.reset();
    isInit = false;
}

void InputAIStateMachine::OnCompleteRace() {
    if (aiStateMachine) aiStateMachine->OnCompleteRace();
    isInit = false;
    throttle = braking = steering = rearSteering = 0;
    handbrake = 1;
}

void InputAIStateMachine::ManualAIUpdate(TruckRoot& car) {
    if (!isInit || blocked || !aiStateMachine || !dragRacingLine) return;
    const Outputs wanted = aiStateMachine->GetOutputs();
    PressPedals(wanted.accelerator, wanted.brake);
    steering = wanted.steering;
    handbrake = wanted.handbrake;
    rearSteering = wanted.rearSteering;
    SetProgress(aiStateMachine->CurrentProgress());
    if (wanted.respawn) Respawn(car);
}

// Trucks can only brake fully, so lighter braking comes in pulses.
void InputAIStateMachine::PressPedals(float accelerator, float brake) {
    const bool brakes = brake > 0 && accelerator <= tuning_.brakeWeight * brake;
    throttle = brakes ? 0 : accelerator;
    brakeDuty_ = brakes ? brakeDuty_ + Clamp01(brake) : 0;
    braking = brakeDuty_ >= 1 ? 1 : 0;
    brakeDuty_ -= braking;
}

// Puts the truck back on the racing line, behind where it was, and already rolling.
void InputAIStateMachine::Respawn(TruckRoot& car) {
    const float best = aiStateMachine->RecoveryProgress();
    if (std::abs(best - troubleProgress_) > kStepBack) troubleProgress_ = best, respawnFailsafeCount_ = 0;
    else respawnFailsafeCount_++;

    const auto node =
        dragRacingLine->GetClosestRespawnNode(std::max(best - kStepBack * float(respawnFailsafeCount_), 0.f), true);
    car.Respawn(node.position, Quat::Look(node.forward), false);
    const float speed = aiStateMachine->PlannedSpeedAt(node.position) * tuning_.respawnRollSpeed;
    for (Body* body : car.GetAll<Body>(Where::Below))
        if (!body->Kinematic()) body->SetVelocity(Normalise(Vec3{node.forward.x, 0, node.forward.z}) * speed);
    for (const Ref<Wheel>& wheel : car.allWheels)
        if (wheel) wheel->angularVelocity = speed / wheel->radius;
}

}  // namespace game
