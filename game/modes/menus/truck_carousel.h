#pragma once

#include <cstdint>

#include "game/data/store/trucks.h"
#include "game/framework/util/lint.h"

namespace game {

// The order in which the main menu pages through the trucks, and where it stands. The list is never empty.
class TruckCarousel {
public:
    // For the first purchase, the list only contains trucks that the starting cash can buy.
    explicit TruckCarousel(bool firstPurchase = false) : firstPurchase_(firstPurchase) {}

    void StartAt(int oid);  // reads the present list. A truck that isn't in it is only replaced when somebody asks for it
    void Select(int oid);   // the first of the list for a truck that is not in it
    int Selection() const { return selectedTruck_.Value(); }

    const Database::TruckAssets& SortTruckList();  // returns the same list for the whole frame
    int FindTruckIndex(int oid);                   // -1: it is not in the list

    // If the index is outside the list, it gives the truck that drove last, or else one of the player's, or else the first.
    TruckAsset& ResolveTruckAt(int index, bool snapSelection);
    TruckAsset& GetSelectedTruck() { return ResolveTruckAt(Selection(), true); }
    // This and the next function change the selection, and go round at the ends
    TruckAsset& GetNextTruck() { return ResolveTruckAt(selectedTruck_.Next(), false); }
    TruckAsset& GetPreviousTruck() { return ResolveTruckAt(selectedTruck_.Previous(), false); }
    TruckAsset& Following(int places);  // the truck so many places further on, without selecting it

private:
    Database::TruckAssets SortTruckListUncached() const;

    bool firstPurchase_;
    lint selectedTruck_{0, 0};
    Database::TruckAssets sortedTrucksCache_;
    int64_t sortedTrucksCacheFrame_ = -1;
};

}  // namespace game
