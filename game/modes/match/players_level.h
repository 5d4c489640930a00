#pragma once

namespace game {

class Level;

// Gives a level that a player has built, and that stands, what an arena of the career has for freestyle: a place for each truck,
// and cameras. nullptr: it has no such mode.
Level* FurnishPlayersLevel();

}  // namespace game
