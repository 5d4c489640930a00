#pragma once

#include <optional>
#include <vector>

#include "game/driving/racingline/racing_line.h"
#include "game/replay/recording/replay_recording.h"

namespace game {

// How far a rival's run had got at each time. By it a run under way is projected to its end.
class GhostPace {
public:
    static constexpr float ProgressStep = 0.05f;  // seconds

    GhostPace() = default;                                            // the pace without a rival
    GhostPace(ReplayRecording::Shared, int truck, RacingLine* drag);  // the line may be null

    // share of the rival's final score at this time; nothing if it has none
    std::optional<float> ScoreShare(float time) const;
    float Finish() const { return ReachTime(1); }  // when the rival reached the end of the line; 0: unknown
    float ReachTime(float fraction) const;         // when the rival reached this share of the line

    // The time that a race will take, as a key of the ladder: negative milliseconds.
    float DragKey(float elapsed, float fraction, bool finished) const;

private:
    int GhostScore(float time) const;

    ReplayRecording::Shared recording_;
    int truck_ = -1;
    std::vector<float> progress_;  // never falls, and ends with 1
};

}  // namespace game
