#pragma once

#include <random>

#include "engine/core/task.h"

namespace engine {
class SceneObject;
}

namespace game {

// Builds as a maker might who tries everything: in the open level editor, it switches on all game modes, adds a scripted one,
// places props of all kinds, changes their settings, deletes some of them again, and moves starts and finishes. The same seed builds the same.
engine::Task<> BuildByChance(unsigned seed, int changes = 60);

void Disturb(engine::SceneObject& prop, std::mt19937&);  // changes a third of its numbers, switches and colours

}  // namespace game
