#include "game/levels/racing/game_ai_state_machine.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

static constexpr float kTolerance = 60, kLookAhead = 15;  // metres
static constexpr double kPatience = 6;                    // seconds without a metre gained

const AIDriverTuning& AIDriverTuning::Shipped() {
    static const AIDriverTuning tuning;
    return tuning;
}

GameAIStateMachine::GameAIStateMachine(const CarController& vehicle, const RacingLine& raceLine,
                                       const RacingLine& refereeLine)
    : vehicle(vehicle), aiTracker(raceLine, kTolerance), refTracker(refereeLine, kTolerance), lastGain(-1) {}

GameAIStateMachine::Outputs GameAIStateMachine::GetOutputs() {
    const Transform& truck = vehicle.GetTransform();
    refTracker.Follow(truck.Position());
    const float progress = aiTracker.Follow(truck.Position());
    if (completed) return {.handbrake = 1};
    if (lastGain < 0 || progress > bestProgress + 1) bestProgress = progress, lastGain = Time::Now();
    const bool stuck = Time::Reached(lastGain + kPatience);
    if (stuck) lastGain = Time::Now();

    const Vec3 way = truck.PointToLocal(aiTracker.line.At(progress + kLookAhead).position);
    const float tooSlow = PlannedSpeedAt(truck.Position()) - vehicle.fVelo;
    return {.accelerator = Clamp01(tooSlow),
            .brake = Clamp01(-tooSlow / 5 - 0.5f),
            .steering = std::clamp(std::atan2(way.x, way.z) * 2, -1.f, 1.f),
            .respawn = stuck};
}

}  // namespace game
