#pragma once

#include <string>

namespace game {

// Looks at all game modes and mods that the level's maker has switched on. For each that can't be played yet, a line says why.
// A level can be saved and published all the same: players are then not offered these modes.
std::string UnreadyModes();

}  // namespace game
