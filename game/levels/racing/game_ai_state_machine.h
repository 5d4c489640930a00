#pragma once

#include "game/levels/racing/racing_line.h"

namespace game {

class CarController;

struct AIDriverTuning {
    float brakeWeight = 1;          // the accelerator wins when it is pressed so many times as far as the brake
    float respawnRollSpeed = 0.5f;  // share of the planned speed that a truck has after a respawn

    static const AIDriverTuning& Shipped();
};

// A computer's driver. So far it has one state: it steers for a point ahead on the line at one speed, and asks for a respawn
// when it gets no further.
class GameAIStateMachine {
public:
    struct Outputs {
        float accelerator = 0, brake = 0, steering = 0, handbrake = 0;
        bool respawn = false;
    };

    GameAIStateMachine(const CarController& vehicle, const RacingLine& raceLine, const RacingLine& refereeLine);
    virtual ~GameAIStateMachine() = default;

    virtual Outputs GetOutputs();
    float RearSteering() const { return 0; }
    float CurrentProgress() const { return refTracker.progress; }
    float PlannedSpeedAt(engine::Vec3) const { return 20; }  // m/s
    void OnCompleteRace() { completed = true; }

    float bestProgress = 0;  // on the race line

private:
    const CarController& vehicle;
    TrackProgressTracker aiTracker, refTracker;
    double lastGain;
    bool completed = false;
};

}  // namespace game
