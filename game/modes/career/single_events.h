#pragma once

namespace game {

struct LevelAsset;
struct TruckAsset;

enum class TruckHorsepowerState {
    NotEnoughMaxPower,  // not even with the best parts
    NotEnoughPower,     // better parts would do
    ReachReqPower,
};

// For a race side by side, which asks for the level's `requiredPower`.
TruckHorsepowerState CheckPlayerTruckPower(const TruckAsset&, const LevelAsset&);

// One event outside a championship, with the profile's truck. There are no races yet: these two say so.
void StartSingleFreestyle(const LevelAsset&);
void StartSinglePractice(const LevelAsset&, bool enableWheelDamage);
void StartSingleDrag(const LevelAsset&, bool enabledVehicles);
TruckHorsepowerState StartSingleSideBySide(const LevelAsset&, const TruckAsset&);  // too weak: the player hears what to do

}  // namespace game
