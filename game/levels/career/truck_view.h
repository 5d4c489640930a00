#pragma once

namespace engine {
class Transform;
}

namespace game {

class CarController;

// What shows the player his truck: its cameras, of which the one that he likes best is on, and the shadow below it.
// `levelCameras` holds the places beside the track; without it there are none.
void ViewTruck(CarController&, const engine::Transform* levelCameras);

}  // namespace game
