#pragma once

#include "engine/core/task.h"

namespace game::SharePhoto {

// The screen as it is at the end of this frame goes among the player's pictures, and their folder opens. False: it did not.
engine::Task<bool> ShareScreenAsync();

}  // namespace game::SharePhoto
