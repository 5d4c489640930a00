#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

// Builds a recorded truck anew, with its parts and paint but without damage, where the recording first has it. It is not
// initialised. A preview is only to be looked at, and is the caller's to destroy; others are the factory's.
// Throws when the recording does not say enough, or names parts that the game has not.
TruckRoot& BuildTruck(const ReplayRecording&, int truck, bool preview);

}  // namespace game
