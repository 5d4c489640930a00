#pragma once

#include "engine/core/task.h"

namespace game {

// Builds as a maker might who tries everything: in the open level editor, it switches on all game modes, adds a scripted one,
// places props of all kinds, changes their settings, deletes some of them again, and moves starts and finishes. The same seed builds the same.
engine::Task<> BuildByChance(unsigned seed, int changes = 60);

}  // namespace game
