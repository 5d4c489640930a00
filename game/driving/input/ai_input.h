#pragma once

#include <memory>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "game/driving/input/input_base.h"
#include "game/driving/racingline/ai/game_ai_state_machine.h"
#include "game/framework/util/rolling_average.h"

// Computers that drive. Both decide ten times a second, and leave the pedals as they are in between.
namespace game {
class RumbleZoneData;

// Picks a rival, chases and rams it, and goes back to the zone when it has strayed.
class InputAIRumble final : public InputBase {
public:
    enum class AIState { ChasingTarget, ReturningToZone, RammingTarget };

    AIState currentState = AIState::ChasingTarget;
    engine::Ref<TruckRoot> currentTarget;
    float targetCheckInterval = 2, ramDistance = 20, zoneReturnDistance = 40;  // seconds; metres

    // `zone` must outlive this driver
    InputAIRumble(std::vector<engine::Ref<TruckRoot>> targets, const RumbleZoneData* zone);

    void SwitchTarget();  // chases another truck
    void OnHitBy(TruckRoot* attacker);

    void ManualAIUpdate(TruckRoot&) override;

private:
    void WatchForFlip();
    void WatchForStandstill();
    AIState ChooseState() const;
    void ReconsiderTarget();
    void Act();
    void DriveTo(engine::Vec3 point, float throttleScale);
    engine::Vec3 WayTo(engine::Vec3 point) const;  // the horizontal way to this point

    std::vector<engine::Ref<TruckRoot>> potentialTargets_;
    const RumbleZoneData* rumbleZone_;
    engine::Ref<TruckRoot> myTruck_;
    bool isFlipped_ = false;
    double timeSinceFlipped_ = 0, reverseTime_ = 0, lastTargetCheck_ = 0;  // times at which these began
    float reverse_ = 0;                                                    // seconds for which it still drives backwards
    RollingAverage forwardMomentum_{10};                                   // the latest speeds
};

// Races along a line: turns what the driver wants into pedals and respawns.
class InputAIStateMachine final : public InputBase {
public:
    std::unique_ptr<GameAIStateMachine> aiStateMachine;

    InputAIStateMachine();

    // The driver waits until the mode sets `isInit`, at the green light.
    void Initialise(TruckRoot&, RacingLine& racingLine, RacingLine& refereeLine, float trackLength);
    using InputBase::Initialise;
    void DeInitialise(TruckRoot&) override;
    void OnCompleteRace();

    void ManualAIUpdate(TruckRoot&) override;

private:
    void PressPedals(float accelerator, float brake);
    void Respawn(TruckRoot&);

    const AIDriverTuning& tuning_ = AIDriverTuning::Shipped();
    float troubleProgress_ = -engine::kInfinity;  // how far along the track it last needed a respawn
    int respawnFailsafeCount_ = 0;                // how many more respawns it has needed there
    float brakeDuty_ = 0;
};

}  // namespace game
