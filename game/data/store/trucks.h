#pragma once

#include <span>
#include <vector>

#include "game/data/records/championship.h"
#include "game/data/records/database_assets.h"

// Which trucks there are, and which of them the player may drive. The lists hold the catalogue's own entries.
namespace game::Database {

using TruckAssets = std::vector<TruckAsset*>;

inline TruckAsset* Truck(int oid) { return DatabaseAssets::TryGetTruck(oid); }  // nullptr: there is none

TruckAssets Trucks();                                               // premium ones first, each kind by cost
TruckAssets Trucks(std::span<const ChampionshipEntrant> entrants);  // in the order of Trucks
TruckAssets TruckList();  // the player's, in the order they were acquired, then the others
TruckAssets GetTrucks();  // in the order of the catalogue, with `unlocked` up to date

// To race against, drawn by lot. Fewer when there are no more. The player's truck comes last.
TruckAssets Trucks(int numberOfTrucks, bool addPlayer, TruckAsset* playerTruck);

bool IsTruckUnlocked(int oid);
TruckAssets UnlockedTrucks();
void SetUnlockedTruck(int truck);
bool EnsureSelectedTruckValid();  // true: the player did not own the selected truck, and has another now. The caller saves
// in the latest event; nullptr: there was none, or the player has no record of owning the truck, as of premium ones
TruckAsset* FindLastTruckUsed();

TruckAssets NewTrucks();                     // added since the version that the player saw last
TruckAssets UnseenTrucks(int startingFrom);  // trucks that the main menu hasn't announced yet

void CheckAchievementOwn5Trucks();

}  // namespace game::Database
