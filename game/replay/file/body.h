#pragma once

#include "game/replay/file/coding.h"
#include "game/replay/recording/replay_recording.h"

// The body of one recording, unpacked. Players' files lie on their disks and on the server: the order stays as it is.
namespace game::ReplayFile {

inline constexpr float kSpeedScale = 100, kSpinScale = 1000, kSteerScale = 100;  // stored units in one

void WriteBody(Writer&, const ReplayRecording&);
void ReadBody(Reader&, int version, ReplayRecording& empty);

// Files come from strangers. Throws InvalidData unless all numbers are finite, and name what is there.
void Check(const ReplayRecording&);
// Throws TooMuch where a short file would take a long time to show.
void CheckCost(const ReplayRecording&);

}  // namespace game::ReplayFile
