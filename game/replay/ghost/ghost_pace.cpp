#include "game/replay/ghost/ghost_pace.h"

#include <algorithm>

using namespace engine;

namespace game {

GhostPace::GhostPace(ReplayRecording::Shared recording, int truck, RacingLine* drag)
    : recording_(std::move(recording)), truck_(truck) {
    constexpr float kLongestRace = 1000;  // seconds; the file comes from another player, and may hold any number
    const int root = recording_->trucks[truck].rootTrack;
    if (!drag || root < 0) return;
    const float duration = std::min(recording_->Duration(), kLongestRace);
    float furthest = 0;
    for (int i = 0; i <= std::ceil(duration / ProgressStep); i++) {
        Vec3 position;
        Quat rotation;
        if (recording_->tracks[root].Sample(*recording_, std::min(i * ProgressStep, duration), position, rotation))
            furthest = std::max(furthest, drag->Path().GetPointOnSpline(position).distanceAlong);
        progress_.push_back(furthest);
    }
    if (furthest <= 0) progress_.clear();
    for (float& distance : progress_) distance /= furthest;
}

int GhostPace::GhostScore(float time) const {
    const int score = recording_->ScoreAt(truck_, time);
    return time >= recording_->Duration() ? std::max(score, recording_->meta.score) : score;
}

std::optional<float> GhostPace::ScoreShare(float time) const {
    const int whole = recording_ ? GhostScore(recording_->Duration()) : 0;
    return whole > 0 ? std::optional(float(GhostScore(time)) / float(whole)) : std::nullopt;
}

float GhostPace::ReachTime(float fraction) const {
    if (progress_.size() < 2) return 0;
    const auto reached = std::lower_bound(progress_.begin(), progress_.end() - 1, fraction);
    if (reached == progress_.begin()) return 0;
    const float index = float(reached - progress_.begin()), before = reached[-1];
    return ProgressStep * (*reached > before ? index - 1 + (fraction - before) / (*reached - before) : index);
}

float GhostPace::DragKey(float elapsed, float fraction, bool finished) const {
    if (elapsed <= 0 || (!finished && fraction <= 0)) return -kInfinity;
    // If no rival's pace is known, the truck is assumed to gain speed evenly.
    const float share = finished ? 1 : Finish() > 0 ? ReachTime(fraction) / Finish() : std::sqrt(fraction);
    return share > 0 ? -elapsed / share * 1000 : -kInfinity;
}

}  // namespace game
