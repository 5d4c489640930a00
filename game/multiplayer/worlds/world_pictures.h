#pragma once

#include "engine/core/task.h"

// What a player has had painted for shared worlds stays on each of their machines, like their other pictures: see NeededFiles.
namespace game::WorldPictures {

// Looks for the player's textures in the worlds where they build. Reads only worlds that have changed since it did so last. Call it
// when the main menu opens.
engine::Task<> NoteNeeds();

}  // namespace game::WorldPictures
