#pragma once

#include <memory>
#include <span>
#include <variant>

#include "engine/core/maths.h"
#include "game/driving/input/input_base.h"

namespace engine {
class Transform;
}

// What makes a truck the player's, wherever they drive. `Run` does all of this; see there first.
namespace game {

class InputiPhone;
struct LevelAsset;
struct TruckAsset;

TruckAsset& ProfileTruck();  // the one that the player has chosen. Throws when there is none

engine::Quat Heading(const engine::Transform&);  // its turn about the vertical alone

// With its parts and its shadow, at rest on the start, and with cameras of which none is on yet. `tvCameras` says where
// those beside the track stand: in an arena, the place that holds theirs.
using TvCameras = std::variant<std::span<const engine::Vec3>, const engine::Transform*>;
void SetUpPlayerTruck(TruckRoot&, engine::Vec3 start, engine::Quat heading, TvCameras, const LevelAsset*);

// Keys, controller and the pads on the screen. They count once `AllowInput` is set.
std::shared_ptr<InputiPhone> HandOverToPlayer(TruckRoot&, IRespawnMode*);

void ThrowShadow(TruckRoot&);
void WashTyres(const TruckRoot&, float dustLeft = 0.03f);

// Brings a truck to a halt, and keeps it there.
class InputPullUp final : public InputBase {
    void Press(TruckRoot&, Pedals& ofTruck) override;
};

}  // namespace game
