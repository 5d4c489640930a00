#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "game/driving/input/input_base.h"
#include "game/driving/racingline/ai/game_ai_state_machine.h"

// Computers that drive. Both decide ten times a second, and leave the pedals as they are in between.
namespace KRB::RuntimeEditor {
class RumbleZoneData;
}

namespace game {

using KRB::RuntimeEditor::RumbleZoneData;

// Picks a rival, chases and rams it, and goes back to the zone when it has strayed.
class InputAIRumble final : public InputBase {
public:
    enum class AIState { ChasingTarget, ReturningToZone, RammingTarget };

    AIState currentState = AIState::ChasingTarget;
    engine::Ref<CarController> currentTarget;
    float targetCheckInterval = 2, ramDistance = 20, zoneReturnDistance = 40;  // seconds; metres

    InputAIRumble(std::vector<engine::Ref<CarController>> targets, const RumbleZoneData* zone);  // which outlives it

    void SwitchTarget();  // to any other
    void OnHitBy(CarController* attacker);

    void ManualAIUpdate(CarController&) override;

private:
    void WatchForFlip();
    void WatchForStandstill();
    AIState ChooseState() const;
    void ReconsiderTarget();
    void Act();
    void DriveTo(engine::Vec3 point, float throttleScale);
    engine::Vec3 WayTo(engine::Vec3 point) const;  // level

    std::vector<engine::Ref<CarController>> potentialTargets;
    const RumbleZoneData* rumbleZone;
    engine::Ref<CarController> myTruck;
    bool isFlipped = false;
    double timeSinceFlipped = 0, reverseTime = 0, lastTargetCheck = 0;  // when each began
    float reverse = 0;                                                  // seconds left
    std::array<float, 10> forwardMomentum{};                            // the latest speeds
    int momentumSamples = 0;
};

// Races along a line: turns what the driver wants into pedals and respawns.
class InputAIStateMachine final : public InputBase {
public:
    std::unique_ptr<KRBRacingLine::GameAIStateMachine> aiStateMachine;

    InputAIStateMachine();

    // It waits until the mode sets `isInit`, at the green light.
    void Initialise(CarController&, RacingLine& racingLine, RacingLine& refereeLine, float trackLength);
    using InputBase::Initialise;
    void DeInitialise(CarController&) override;
    void OnCompleteRace();

    void ManualAIUpdate(CarController&) override;

private:
    void PressPedals(float accelerator, float brake);
    void Respawn(CarController&);

    const KRBRacingLine::AIDriverTuning& Tuning = KRBRacingLine::AIDriverTuning::Shipped();
    float troubleProgress = -engine::kInfinity;  // where it last needed a respawn
    int respawnFailsafeCount = 0;                // how often again there
    float brakeDuty = 0;
};

}  // namespace game
