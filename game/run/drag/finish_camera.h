#pragma once

namespace game {

class TruckRoot;

// For a player who has finished: shows their own truck in front of the one that is still racing.
void WatchFinishOf(TruckRoot& competitor, TruckRoot& player);

}  // namespace game
