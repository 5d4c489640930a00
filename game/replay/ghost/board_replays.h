#pragma once

#include "game/replay/ghost/rivals.h"

namespace game::Rivals {

// Sends the recording, if it is of this level, for the boards that want it: others then watch the run as the director shows
// it, and race against its ghost. Waits until nobody watches a replay here.
engine::Task<Response<>> SendReplay(ReplayRecording::Shared, Course, int score, std::vector<std::string> boards);

}  // namespace game::Rivals
