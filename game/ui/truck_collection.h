#pragma once

#include <string_view>

namespace game {

struct TruckAsset;

// The browser of all trucks. It does not exist yet, so there are no favourites.
namespace TruckCollection {
inline void ApplyFavoriteToTruck(TruckAsset&) {}
inline void ApplyFavoritesToTrucks() {}
}  // namespace TruckCollection

// Pictures of trucks in lists. There are none to forget yet.
namespace TruckIcons {
inline void InvalidateIcon(std::string_view eventObjectId) {}
}  // namespace TruckIcons

}  // namespace game
