#pragma once

namespace game {

class Level;

// Give a loaded level of a player's what the career's arenas have: cameras, and places for the trucks or two lanes. nullptr: the
// level doesn't have this mode.
Level* FurnishForFreestyle();
Level* FurnishForDrag();

}  // namespace game
