#pragma once

#include "game/driving/racingline/racing_line.h"

namespace game {

// How far something has come along a line, in metres. A short cut gains nothing: progress is looked for near where it was,
// and waits at a gate that has not been passed.
class TrackProgressTracker {
public:
    TrackProgressTracker(Vec3 position, RacingLine&, float toleranceDistance = 60, bool ignoreY = true);

    void Update(Vec3 position);  // often enough that it moves less than half the tolerance in between

    float currentProgress, previousProgress, maxProgress;
    float currentProgressUnrestricted;  // wherever it is nearest
    float distanceFromFinish = 0;
    Paths::Path::PathResult state;  // where it is beside the line, also while its progress waits

    float GetAccurateDistanceToFinish(Vec3 position) const;
    void ResetProgress();  // to where it is, gates or not
    void LapReset();

private:
    float ValidateProgressAgainstCheckpoints(float proposedProgress) const;

    engine::Ref<RacingLine> racingLine_;
    float toleranceDistance_, finishDistance_ = 0;
    bool ignoreY_;
};

}  // namespace game
