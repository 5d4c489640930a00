#pragma once

#include "engine/core/task.h"

namespace engine {

// Draws every material that is loaded, a speck of it and unseen: the graphics card compiles its programs and takes its
// textures now, and no picture has to wait for them later. It takes a few milliseconds of each frame until it is done.
// Nobody watches a tour without a window, so there it does nothing; `anyway` does it even then.
Task<> WarmUp(Cancel = {}, bool anyway = false);

}  // namespace engine
