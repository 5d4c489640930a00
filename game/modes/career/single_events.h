#pragma once

namespace game {

struct LevelAsset;
struct TruckAsset;

enum class TruckHorsepowerState {
    NotEnoughMaxPower,  // even the best parts wouldn't be enough
    NotEnoughPower,     // better parts would do
    ReachReqPower,
};

// For a side-by-side race, which requires the level's `requiredPower`.
TruckHorsepowerState CheckPlayerTruckPower(const TruckAsset&, const LevelAsset&);

// Each starts one event outside a championship, with the truck of the player's profile.
void StartSingleFreestyle(const LevelAsset&);
void StartSinglePractice(const LevelAsset&, bool enableWheelDamage);
void StartSingleDrag(const LevelAsset&, bool enabledVehicles);
// If the truck is too weak, it tells the player what to do
TruckHorsepowerState StartSingleSideBySide(const LevelAsset&, const TruckAsset&);

}  // namespace game
