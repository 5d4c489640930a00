#pragma once

namespace game {

class CarController;

// The truck that a tour's steps are about. An error if the player has none.
CarController& PlayerTruck();

}  // namespace game
