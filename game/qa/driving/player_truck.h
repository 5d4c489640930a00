#pragma once

namespace game {

class TruckRoot;

// The truck that a tour's steps are about. An error if the player has none.
TruckRoot& PlayerTruck();

}  // namespace game
