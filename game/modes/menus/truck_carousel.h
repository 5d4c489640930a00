#pragma once

#include <cstdint>

#include "game/data/store/trucks.h"
#include "game/framework/util/lint.h"

namespace game {

// The order in which the main menu pages through the trucks, and where it stands. The list is never empty.
class TruckCarousel {
public:
    // For a first purchase it holds only what the starting cash buys.
    explicit TruckCarousel(bool firstPurchase = false) : firstPurchase_(firstPurchase) {}

    void StartAt(int oid);  // over the list as it is now. A truck that is not in it is replaced when it is asked for
    void Select(int oid);   // the first of the list for a truck that is not in it
    int Selection() const { return selectedTruck_.Value(); }

    const Database::TruckAssets& SortTruckList();  // the same for a whole frame
    int FindTruckIndex(int oid);                   // -1: it is not in the list

    // Outside the list: the truck that drove last, or else one of the player's, or else the first.
    TruckAsset& ResolveTruckAt(int index, bool snapSelection);
    TruckAsset& GetSelectedTruck() { return ResolveTruckAt(Selection(), true); }
    TruckAsset& GetNextTruck() { return ResolveTruckAt(selectedTruck_.Next(), false); }  // these two step, and go round
    TruckAsset& GetPreviousTruck() { return ResolveTruckAt(selectedTruck_.Previous(), false); }
    TruckAsset& Following(int places);  // without a step

private:
    Database::TruckAssets SortTruckListUncached() const;

    bool firstPurchase_;
    lint selectedTruck_{0, 0};
    Database::TruckAssets sortedTrucksCache_;
    int64_t sortedTrucksCacheFrame_ = -1;
};

}  // namespace game
