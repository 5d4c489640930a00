#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

inline constexpr float kClipSeconds = 30;  // of playback

// The edit of a replay, but of its best 30 seconds alone: those with the most to see. A shorter one stays whole.
ReplayEdit ClipOf(const ReplayRecording&);

}  // namespace game
