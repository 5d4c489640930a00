#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

// Turns the readings of a mode's clock into few keys: one where it starts, stops or jumps.
struct ClockKeys {
    static constexpr float ClockTolerance = 0.05f;  // seconds that playback may be off

    bool countdown = false;
    float lastReading = NAN;

    void Record(ReplayRecording&, float seconds);  // call it at every tick. `seconds`: the clock at the newest tick
};

}  // namespace game
