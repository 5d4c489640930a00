#pragma once

#include "game/replay/file/coding.h"
#include "game/replay/recording/replay_recording.h"

// The body of one recording, unpacked. Players have such files on their disks and on the server, so the order of the values
// must not change.
namespace game::ReplayFile {

// values are multiplied by these when they are stored
inline constexpr float kSpeedScale = 100, kSpinScale = 1000, kSteerScale = 100;

void WriteBody(Writer&, const ReplayRecording&);
void ReadBody(Reader&, int version, ReplayRecording& empty);

// Files come from strangers. Throws InvalidData unless all numbers are finite, and all references lead to something that
// exists.
void Check(const ReplayRecording&);
// Throws TooMuch where a short file would take a long time to show.
void CheckCost(const ReplayRecording&);

}  // namespace game::ReplayFile
