#pragma once

namespace game {

class TruckRoot;

// For one who is through: his own truck before the one that still races.
void WatchFinishOf(TruckRoot& competitor, TruckRoot& player);

}  // namespace game
