#pragma once

#include "game/replay/director/director.h"

namespace game::directing {

// One run, or one round of a show, while it is being directed: what all the steps share.
struct Direction {
    FilmSet& set;
    VoiceMemory& voices;
    ReplayEdit& edit;
    float start, end;
    bool laterRound = false;
    std::vector<Moment> found = {}, picked = {};
    const Moment* climax = nullptr;  // among the picked ones

    const ReplayRecording& Recording() const { return set.footage.Recording(); }
    const ReplayMeta& Meta() const { return set.footage.Meta(); }
    bool Holds(float t) const { return t >= start && t < end; }

    // So many seconds of playback away, within the span.
    float After(float t, float seconds) const { return ShiftPlayback(edit, t, seconds, end); }
    float Before(float t, float seconds) const { return ShiftPlayback(edit, t, -seconds, start); }

    float Roll(float x) const;  // 0 up to 1; the same for the same replay and x
    float LaunchTime() const;   // when the first truck moves; the end or later: none does

    struct Marks {
        std::optional<float> runStart, horn;  // of a clock that counts down
    };
    Marks ClockMarks() const;
    std::optional<float> Finish() const;  // of the focus truck, inside the span
};

inline constexpr float kMoveSpeed = 2;  // a truck that is slower stands

inline bool Untrimmed(const ReplayEdit& edit) { return edit.trimStart <= 0 && edit.trimEnd < 0; }

}  // namespace game::directing
