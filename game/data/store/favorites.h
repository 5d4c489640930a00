#pragma once

namespace game {

struct TruckAsset;

// The trucks that the player has marked. They are read from the save store each time, so no copy can be stale.
namespace Database {

// Bring TruckAsset::isFavorite up to date with the save store.
void ApplyFavoritesToTrucks();
void ApplyFavoriteToTruck(TruckAsset&);
void SetTruckFavorite(int truckOID, bool isFavorite);

}  // namespace Database
}  // namespace game
