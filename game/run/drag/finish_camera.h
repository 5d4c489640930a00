#pragma once

namespace game {

class TruckRoot;

// For a player who is through: their own truck in front of the one that is still racing.
void WatchFinishOf(TruckRoot& competitor, TruckRoot& player);

}  // namespace game
