#pragma once

#include <memory>
#include <span>

#include "engine/core/maths.h"

namespace engine {
class Transform;
}

// What makes a truck the player's, in whichever arena he drives.
namespace game {

class CarController;
class InputiPhone;
class IRespawnMode;
struct LevelAsset;

engine::Quat Heading(const engine::Transform&);  // its turn about the vertical alone

// With its parts and its shadow, at rest on the start, and with cameras of which none is on yet. `levelCameras` holds the
// places beside the track; without it there are none.
void SetUpPlayerTruck(CarController&, const engine::Transform& start, const engine::Transform* levelCameras,
                      const LevelAsset*);
void SetUpPlayerTruck(CarController&, const engine::Transform& start,
                      std::span<const engine::Vec3> tvCameras);  // in a player's level

// Keys, controller and the pads on the screen. They count once `AllowInput` is set.
std::shared_ptr<InputiPhone> HandOverToPlayer(CarController&, IRespawnMode*);

void ThrowShadow(CarController&);

}  // namespace game
