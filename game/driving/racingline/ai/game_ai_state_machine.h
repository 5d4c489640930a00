#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "game/driving/racingline/ai/control_base.h"
#include "game/driving/racingline/ai/traffic.h"
#include "game/driving/racingline/track_progress_tracker.h"

namespace KRBRacingLine {

// A computer that drives one truck along a line. To make one measures the track and plans his way, which takes some tenths of
// a second: do it behind a loading screen. Truck and line must be there whenever he is asked.
class GameAIStateMachine {
public:
    GameAIStateMachine(game::CarController& vehicle, RacingLine& racingLine, RacingLine& refereeLine, const AIDriverTuning&);
    GameAIStateMachine(const GameAIStateMachine&) = delete;
    virtual ~GameAIStateMachine() = default;

    virtual Outputs GetOutputs();  // one decision; about ten a second
    void OnCompleteRace();

    float CurrentProgress() const { return state.currentProgress; }
    float RecoveryProgress() const { return bestProgress; }  // the furthest that he came on the track
    float PlannedSpeedAt(Vec3 position) const;

protected:
    float bestProgress = 0;

private:
    void Sense();
    void UpdateRecovery(bool resumed, float lateral);
    void UpdateJumpLimit();
    void CheckNextLip();

    VehicleStateInfo state;
    TrackProgressTracker tracker;
    Traffic traffic;
    std::vector<std::unique_ptr<VehicleState::ControlBase>> states;

    std::optional<double> lastDecisionTime;
    double bestProgressTime = 0, lastRespawnTime = 0, nextJumpCheck = 0;
    std::size_t cappedLip = 0;  // 0: none
    float lipCap = 0;
};

}  // namespace KRBRacingLine
