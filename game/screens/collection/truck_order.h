#pragma once

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "game/data/store/trucks.h"

namespace game {

// The numbers are stored as "TruckCollectionSort", which the main menu's carousel reads too.
enum class TruckSort { Name, Newest, Cost, Owned, Liveries };

// Sorts by key, the smallest first. Trucks with equal keys keep their order.
template <class Key> Database::TruckAssets SortedBy(const Database::TruckAssets& trucks, Key key) {
    std::vector<std::pair<std::invoke_result_t<Key, const TruckAsset&>, std::size_t>> rows;
    for (const TruckAsset* truck : trucks) rows.emplace_back(key(*truck), rows.size());
    std::ranges::sort(rows);
    Database::TruckAssets sorted;
    for (const auto& row : rows) sorted.push_back(trucks[row.second]);
    return sorted;
}

// Looks into the truck's name, and into the one that its owner gave it
bool MatchesSearch(const TruckAsset&, std::string_view search);

// The trucks that match the search, in this order. Favourites come first. With TruckSort::Owned, they come first among the
// player's trucks, and again among the others.
Database::TruckAssets SortTrucks(Database::TruckAssets, TruckSort, std::string_view search);

}  // namespace game
