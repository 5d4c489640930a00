#pragma once

#include "game/driving/racingline/racing_line.h"

namespace game {

// How far something has come along a line, in metres. A short cut gains nothing: progress is looked for near where it was,
// and waits at a gate that has not been passed.
class TrackProgressTracker {
public:
    TrackProgressTracker(Vec3 position, RacingLine&, float toleranceDistance = 60, bool ignoreY = true);

    void Update(Vec3 position);  // call it so often that the position moves less than half the tolerance in between

    float currentProgress, previousProgress, maxProgress;
    float currentProgressUnrestricted;  // progress at the nearest point of the line, even if the truck has taken a short cut
    float distanceFromFinish = 0;
    Paths::Path::PathResult state;  // the truck's place beside the line, even while its progress waits at a gate

    float GetAccurateDistanceToFinish(Vec3 position) const;
    void ResetProgress();  // sets the progress to where the truck is, whether it has passed the gates or not
    void LapReset();

private:
    float ValidateProgressAgainstCheckpoints(float proposedProgress) const;

    engine::Ref<RacingLine> racingLine_;
    float toleranceDistance_, finishDistance_ = 0;
    bool ignoreY_;
};

}  // namespace game
