#include "game/driving/racingline/track_progress_tracker.h"

#include <algorithm>

namespace game {

TrackProgressTracker::TrackProgressTracker(Vec3 position, RacingLine& line, float tolerance, bool ignoreY)
    : racingLine_(&line), toleranceDistance_(tolerance), ignoreY_(ignoreY) {
    state = line.Path().GetPointOnSpline(ignoreY ? RemoveY(position) : position, 0, tolerance, tolerance);
    currentProgress = previousProgress = maxProgress = currentProgressUnrestricted = state.distanceAlong;
    for (const TrackNode& node : line.nodes)
        if (node.isFinishLine)
            finishDistance_ = line.Path().GetPointOnSpline(node.position).distanceAlong - node.checkpointWidth;
}

void TrackProgressTracker::Update(Vec3 position) {
    if (!racingLine_) return;
    if (ignoreY_) position.y = 0;
    state = racingLine_->Path().GetPointOnSpline(position, previousProgress, toleranceDistance_, toleranceDistance_);
    currentProgressUnrestricted = racingLine_->Path().GetPointOnSplineFast(position).distanceAlong;
    previousProgress = std::exchange(currentProgress, ValidateProgressAgainstCheckpoints(state.distanceAlong));
    distanceFromFinish = std::max(finishDistance_ - currentProgress, 0.f);
    maxProgress = std::max(maxProgress, currentProgress);
}

// Progress can't get past the next gate, unless that is the last one.
float TrackProgressTracker::ValidateProgressAgainstCheckpoints(float proposedProgress) const {
    const std::vector<TrackNode>& nodes = racingLine_->nodes;
    if (nodes.empty() || proposedProgress <= currentProgress) return proposedProgress;
    const int next = std::clamp(racingLine_->currentCheckpoint, 0, int(nodes.size()) - 1);
    const bool holds =
        std::any_of(nodes.begin() + next + 1, nodes.end(), [](const TrackNode& n) { return n.isCheckpoint || n.isSplit; });
    const Paths::Path& path = racingLine_->Path();
    return holds ? std::min(proposedProgress, path.GetDistanceToInterpolatedNode(path.GetInterpolatedPointIndex(next)))
                 : proposedProgress;
}

float TrackProgressTracker::GetAccurateDistanceToFinish(Vec3 position) const {
    return distanceFromFinish - Dot(position - state.closestPoint, state.direction);
}

void TrackProgressTracker::ResetProgress() {
    currentProgress = previousProgress = currentProgressUnrestricted;
    maxProgress = std::max(maxProgress, currentProgress);
}

void TrackProgressTracker::LapReset() { currentProgress = previousProgress = currentProgressUnrestricted = maxProgress = 0; }

}  // namespace game
