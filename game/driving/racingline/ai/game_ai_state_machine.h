#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "game/driving/racingline/ai/control_base.h"
#include "game/driving/racingline/ai/traffic.h"
#include "game/driving/racingline/track_progress_tracker.h"

namespace game {

// A computer that drives one truck along a line. Making one measures the track and plans the way, which takes some tenths
// of a second: do it behind a loading screen. Truck and line must be there whenever it is asked.
class GameAIStateMachine {
public:
    GameAIStateMachine(TruckRoot& vehicle, RacingLine& racingLine, RacingLine& refereeLine, const AIDriverTuning&);
    GameAIStateMachine(const GameAIStateMachine&) = delete;
    virtual ~GameAIStateMachine() = default;

    virtual Outputs GetOutputs();  // decides once what to press. Called about ten times a second
    void OnCompleteRace();

    float CurrentProgress() const { return state_.currentProgress; }
    // the furthest progress that the truck has made since it last respawned
    float RecoveryProgress() const { return bestProgress_; }
    float PlannedSpeedAt(Vec3 position) const;

protected:
    float bestProgress_ = 0;

private:
    void Sense();
    void UpdateRecovery(bool resumed, float lateral);
    void UpdateJumpLimit();
    void CheckNextLip();
    void FlyLevel(Outputs&) const;

    VehicleStateInfo state_;
    TrackProgressTracker tracker_;
    Traffic traffic_;
    std::vector<std::unique_ptr<ControlBase>> states_;

    std::optional<double> lastDecisionTime_;
    double bestProgressTime_ = 0, lastRespawnTime_ = 0, nextJumpCheck_ = 0;
    std::size_t cappedLip_ = 0;  // the lip of the next ramp, which must be reached at no more than lipCap_; 0: none
    float lipCap_ = 0;
};

}  // namespace game
