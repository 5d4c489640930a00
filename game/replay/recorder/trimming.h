#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

// Drops all ticks before a time, and keeps what is needed to show how things stood there. Gives how many it dropped.
// The ticks that stay keep their times.
int TrimTo(ReplayRecording&, float time);

}  // namespace game
