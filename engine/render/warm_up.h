#pragma once

#include "engine/core/task.h"

namespace engine {

// Draws every material that is loaded, a speck of it and unseen: the graphics card compiles its programs and takes its
// textures now, and no picture has to wait for them later. It takes about 12 ms of each frame until it is done.
// It does nothing in a tour that nobody watches. Where the processor draws, which compiles far longer, it prepares only for
// keywords that come on later; `anyway` does all of it in both cases.
Task<> WarmUp(Cancel = {}, bool anyway = false);

}  // namespace engine
