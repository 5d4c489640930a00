#include "game/screens/collection/truck_order.h"

#include <algorithm>
#include <tuple>

#include "game/data/livery/livery_trucks.h"
#include "game/data/store/database.h"
#include "game/framework/localization/name_order.h"
#include "game/framework/util/words.h"

namespace game {

using Database::TruckAssets;

bool MatchesSearch(const TruckAsset& truck, std::string_view search) {
    const auto holds = [wanted = InCapitals(search)](std::string_view name) { return InCapitals(name).contains(wanted); };
    return holds(truck.displayName) || (truck.isLivery && holds(Database::GetTruckNameOverride(truck.oid).value_or("")));
}

TruckAssets SortTrucks(TruckAssets trucks, TruckSort sort, std::string_view search) {
    using Truck = const TruckAsset&;
    std::erase_if(trucks, [&](const TruckAsset* truck) {
        if (!search.empty()) return !MatchesSearch(*truck, search);
        return sort == TruckSort::Liveries && !(truck->isLivery && truck->unlocked);
    });
    const auto byName = [](Truck truck) { return std::pair(!truck.isFavorite, NameOrder(truck.displayName)); };
    const auto outside = [](const TruckAssets& some, Truck truck) { return std::ranges::count(some, &truck) == 0; };
    switch (sort) {
        case TruckSort::Name: return SortedBy(trucks, byName);
        case TruckSort::Newest:
            return SortedBy(trucks, [&, recent = Database::NewTrucks()](Truck truck) {
                return std::tuple(!truck.isFavorite, outside(recent, truck), -truck.oid);
            });
        case TruckSort::Cost:
            return SortedBy(trucks, [seen = Version(Database::profile->latestTruckSeenVersion)](Truck truck) {
                return std::tuple(!truck.isFavorite, -truck.cost, truck.IsNew(seen), -truck.oid);
            });
        case TruckSort::Owned:
            return SortedBy(trucks, [&, owned = Database::UnlockedTrucks()](Truck truck) {
                return std::pair(outside(owned, truck), byName(truck));
            });
        case TruckSort::Liveries:
            return SortedBy(trucks, [](Truck truck) { return std::pair(!truck.isFavorite, -truck.oid); });
    }
    return trucks;
}

}  // namespace game
