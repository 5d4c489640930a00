#pragma once

#include <memory>
#include <span>
#include <variant>

#include "engine/core/maths.h"
#include "game/driving/input/input_base.h"

namespace engine {
class Transform;
}

// Prepares the player's truck, wherever they drive. `Run` calls all of this, so look there first.
namespace game {

class InputiPhone;
struct LevelAsset;
struct TruckAsset;

TruckAsset& ProfileTruck();  // the truck that the player has chosen. Throws when there is none

engine::Quat Heading(const engine::Transform&);  // keeps only its turn about the vertical axis

// Adds parts and shadow, puts the truck at rest on the start, and makes its cameras, all of them off. `tvCameras` gives the
// positions of the cameras beside the track; in an arena, the object that contains them.
using TvCameras = std::variant<std::span<const engine::Vec3>, const engine::Transform*>;
void SetUpPlayerTruck(TruckRoot&, engine::Vec3 start, engine::Quat heading, TvCameras, const LevelAsset*);

// Keys, controller and the pads on the screen. They count once `allowInput` is set.
std::shared_ptr<InputiPhone> HandOverToPlayer(TruckRoot&, IRespawnMode*);

void ThrowShadow(TruckRoot&);
void WashTyres(const TruckRoot&, float dustLeft = 0.03f);

// A driver who stops the truck and keeps it there.
class InputPullUp final : public InputBase {
    void Press(TruckRoot&, Pedals& ofTruck) override;
};

}  // namespace game
