#pragma once

#include <vector>

#include "game/data/records/truck_asset.h"
#include "game/data/records/upgrade_asset.h"

// The parts of trucks: which the player owns, which are fitted, and what power that gives. Entries are the catalogue's own.
namespace game::Database {

using UpgradeAssets = std::vector<const UpgradeAsset*>;

UpgradeAssets Upgrades();
UpgradeAssets Upgrades(int type);
const UpgradeAsset* Upgrade(int type, int index);  // nullptr: there is no such tier

// The part that the truck came with, if no other is fitted
const UpgradeAsset& FindAttachedUpgrade(int type, const TruckAsset&);
UpgradeAssets FindAttachedUpgrades(const TruckAsset&);            // one of each type, in the order of the types
void SetAttachedUpgrade(int truck, int upgrade_type, int index);  // the player owns the part afterwards
void AttachFullPowerUpgrades(int truck);                          // tier 4 of all that changes more than looks

// The stock tier of each type is always among them. Premium trucks have all there is, whatever the type.
UpgradeAssets FindUnlockedUpgrades(int type, const TruckAsset&);
UpgradeAssets FindUnlockedUpgrades(const TruckAsset&);
void SetUnlockedUpgrade(int truck, const UpgradeAsset&);

int FindTruckHorsePower(int truck);  // counts the parts that the player has fitted, but not those that the truck came with
int FindTruckHorsePower(const TruckAsset&);
int FindTruckMaxHorsePower(const TruckAsset*);  // with the highest tier of each type; 500 without a truck
int FindTruckMinHorsePower(const TruckAsset&);

}  // namespace game::Database
