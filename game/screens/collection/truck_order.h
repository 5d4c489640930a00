#pragma once

#include <string_view>

#include "game/data/store/trucks.h"

namespace game {

// The numbers are stored as "TruckCollectionSort", which the main menu's carousel reads too.
enum class TruckSort { Name, Newest, Cost, Owned, Liveries };

bool MatchesSearch(const TruckAsset&, std::string_view search);  // in its name, or in the one that its owner gave it

// Those that match the search, in this order. Favourites lead; by TruckSort::Owned, within the owned and the others.
Database::TruckAssets SortTrucks(Database::TruckAssets, TruckSort, std::string_view search);

}  // namespace game
