#include "game/modes/menus/truck_carousel.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/time.h"
#include "game/data/store/database.h"
#include "game/framework/localization/name_order.h"

using namespace engine;

namespace game {
namespace {

using Database::TruckAssets;

// The numbers are stored, and shared with the truck collection.
enum class Order { ByName = 0, ByNumber = 1, ByWorth = 2, OwnedByName = 3 };

bool Owned(const TruckAsset* truck) { return Database::IsTruckUnlocked(truck->oid); }

// Sorts the trucks by this key, with the player's own first. Trucks with equal keys stay in the catalogue's order.
template <class Key> TruckAssets SortedBy(Key key) {
    std::vector<std::tuple<bool, std::invoke_result_t<Key, const TruckAsset&, bool>, std::size_t>> rows;
    for (const TruckAsset* truck : DatabaseAssets::AllTrucks) {
        const bool owned = Owned(truck);
        rows.emplace_back(!owned, key(*truck, owned), rows.size());
    }
    std::ranges::sort(rows);
    TruckAssets trucks;
    for (const auto& row : rows) trucks.push_back(DatabaseAssets::AllTrucks[std::get<2>(row)]);
    return trucks;
}

// Premium trucks first, then the dear ones. New trucks lead the player's premium ones, and trail everywhere else.
TruckAssets ByWorth() {
    const Version seen(Database::profile->latestTruckSeenVersion);
    return SortedBy([&](const TruckAsset& truck, bool owned) {
        const bool trails = truck.IsNew(seen) != (owned && truck.isInApp);
        return std::tuple(!truck.isInApp, truck.isInApp ? 0 : -truck.cost, trails, -truck.oid);
    });
}

TruckAssets ForANewPlayer() {
    TruckAssets trucks = DatabaseAssets::AllTrucks;
    std::erase_if(trucks, [](const TruckAsset* truck) { return truck->isInApp || truck->cost > Database::kStarterCash; });
    return trucks;
}

}  // namespace

TruckAssets TruckCarousel::SortTruckListUncached() const {
    if (firstPurchase_) return ForANewPlayer();
    switch (Order(Preferences::Int("TruckCollectionSort", int(Order::ByWorth)))) {
        case Order::ByName: return SortedBy([](const TruckAsset& truck, bool) { return NameOrder(truck.displayName); });
        case Order::ByNumber: return SortedBy([](const TruckAsset& truck, bool) { return truck.oid; });
        case Order::ByWorth: return ByWorth();
        case Order::OwnedByName:
            return SortedBy([](const TruckAsset& truck, bool owned) { return owned ? NameOrder(truck.displayName) : ""; });
    }
    return Database::TruckList();
}

const TruckAssets& TruckCarousel::SortTruckList() {
    if (std::exchange(sortedTrucksCacheFrame_, Time::Frame()) != Time::Frame()) sortedTrucksCache_ = SortTruckListUncached();
    return sortedTrucksCache_;
}

int TruckCarousel::FindTruckIndex(int oid) {
    const TruckAssets& trucks = SortTruckList();
    const auto found = std::ranges::find(trucks, oid, &TruckAsset::oid);
    return found == trucks.end() ? -1 : int(found - trucks.begin());
}

void TruckCarousel::StartAt(int oid) {
    sortedTrucksCacheFrame_ = -1;
    selectedTruck_ = lint(0, int(SortTruckList().size()) - 1, FindTruckIndex(oid));
}

void TruckCarousel::Select(int oid) { selectedTruck_.SetValue(FindTruckIndex(oid)); }

TruckAsset& TruckCarousel::ResolveTruckAt(int index, bool snapSelection) {
    const TruckAssets& trucks = SortTruckList();
    if (index >= 0 && index < std::ssize(trucks)) return *trucks[std::size_t(index)];

    auto instead = std::ranges::find(trucks, Database::FindLastTruckUsed());
    if (instead == trucks.end()) instead = std::ranges::find_if(trucks, &Owned);
    if (instead == trucks.end()) instead = trucks.begin();
    if (snapSelection) selectedTruck_.SetValue(int(instead - trucks.begin()));
    return **instead;
}

TruckAsset& TruckCarousel::Following(int places) {
    return ResolveTruckAt((Selection() + places) % int(SortTruckList().size()), false);
}

}  // namespace game
