#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"
#include "game/data/records/truck_asset.h"
#include "game/data/records/upgrade_asset.h"

// The catalogue: all that the game comes with, and the player's painted trucks once the save store is open. Built at the
// start, before the first scene. Entries stay where they are for the whole run, so pointers to them may be kept.
namespace game::DatabaseAssets {

inline std::vector<TruckAsset*> AllTrucks;            // trucks that players can see
inline std::vector<TruckAsset*> AllTrucksUnfiltered;  // all trucks, with hidden ones
inline std::vector<TruckAsset*> AllLiveryTemplates;
inline std::vector<UpgradeAsset> AllUpgrades;
inline std::vector<ChampionshipInfo> AllChampionships;
inline std::vector<LevelAsset> AllLevels;
inline std::vector<EventInfo> AllEvents;

TruckAsset* TryGetTruck(int oid);     // looks in AllTrucks, then among the templates; nullptr: there is none
LevelAsset& LevelByIndex(int index);  // the first level if there is none with this index

TruckAsset& AddTruck(TruckAsset);
TruckAsset& AddLivery(TruckAsset);  // adds a template for painted trucks
void RemoveTruck(int oid);          // only removes it from the lists, so that code that still uses the entry can read it

// How a truck's suspension looks.
enum class SuspensionFamily { Default, Short, OldSchool, Lil, Grim };
void SetUpgrades(TruckAsset&, SuspensionFamily);

void Apply();  // empties everything and builds it anew

}  // namespace game::DatabaseAssets
