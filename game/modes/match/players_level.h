#pragma once

namespace game {

class Level;

// Give a level that a player has built, and that stands, what an arena of the career has: places for the trucks or two lanes, and
// cameras. nullptr: it has no such mode.
Level* FurnishForFreestyle();
Level* FurnishForDrag();

}  // namespace game
