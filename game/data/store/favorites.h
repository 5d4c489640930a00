#pragma once

namespace game {

struct TruckAsset;

// The trucks that the player has marked. They are read from the save store each time, so no copy can be stale.
namespace Database {

// Keep TruckAsset::isFavorite the same as the save store has it.
void ApplyFavoritesToTrucks();
void ApplyFavoriteToTruck(TruckAsset&);
void SetTruckFavorite(int truckOID, bool isFavorite);

}  // namespace Database
}  // namespace game
