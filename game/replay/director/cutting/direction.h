#pragma once

#include "game/replay/director/director.h"

namespace game::directing {

// Data that all steps share while one run, or one round of a show, is being directed.
struct Direction {
    FilmSet& set;
    VoiceMemory& voices;
    ReplayEdit& edit;
    float start, end;
    bool laterRound = false;
    std::vector<Moment> found = {}, picked = {};
    const Moment* climax = nullptr;  // points to one of the picked moments

    const ReplayRecording& Recording() const { return set.footage.Recording(); }
    const ReplayMeta& Meta() const { return set.footage.Meta(); }
    bool Holds(float t) const { return t >= start && t < end; }

    // The time that is this many seconds of playback away, but within the span.
    float After(float t, float seconds) const { return ShiftPlayback(edit, t, seconds, end); }
    float Before(float t, float seconds) const { return ShiftPlayback(edit, t, -seconds, start); }

    float Roll(float x) const;  // a random number from 0 up to 1, always the same for the same replay and x
    float LaunchTime() const;   // when the first truck moves; the end or later: none does

    struct Marks {
        // Times at which a countdown begins and the horn sounds; only set if the mode's clock counts down
        std::optional<float> runStart, horn;
    };
    Marks ClockMarks() const;
    std::optional<float> Finish() const;  // when the main truck of the show finishes, if that is within the span
};

inline constexpr float kMoveSpeed = 2;  // a truck that is slower counts as standing

inline bool Untrimmed(const ReplayEdit& edit) { return edit.trimStart <= 0 && edit.trimEnd < 0; }

}  // namespace game::directing
