#include "game/data/livery/kept_liveries.h"

#include <algorithm>

#include "game/data/livery/livery_restore.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/livery/truck_state.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"

using namespace engine;

namespace game::Database {

std::vector<KeptLivery> KeepLiveries() {
    std::vector<KeptLivery> kept;
    if (!ObjectDb()) return kept;
    for (const LiveryUnlocked& livery : ObjectDb()->All<LiveryUnlocked>()) {
        const auto look = GetTruckReward(livery.truck);
        kept.push_back({livery, look ? look->data : Bytes(), PackTruckState(livery.truck)});
    }
    return kept;
}

static bool IsSame(const LiveryUnlocked& a, const LiveryUnlocked& b) {
    return (!a.ownId.empty() && a.ownId == b.ownId) ||
           (!a.userLiveryTruckId.empty() && a.userLiveryTruckId == b.userLiveryTruckId);
}

// What the career remembers of trucks is old: the server knows better.
static void TrustServer(LiveryUnlocked livery) {
    livery.lookChangesSent = livery.lookChanges;
    livery.stateChangesSent = livery.stateChanges;
    livery.stateUnsent = 0;
    livery.stateCopy.clear();
    StoreObject(livery);
}

void BringLiveriesBack(const std::vector<KeptLivery>& kept) {
    const auto all = ObjectDb()->All<LiveryUnlocked>();
    for (const LiveryUnlocked& known : all)
        if (std::ranges::none_of(kept, [&](const KeptLivery& one) { return IsSame(one.record, known); })) TrustServer(known);

    for (const KeptLivery& one : kept) {
        LiveryUnlocked record = one.record;
        const auto known = std::ranges::find_if(all, [&](const LiveryUnlocked& other) { return IsSame(other, record); });
        record.oid = 0;
        if (known == all.end()) {
            AddLiveryTruck(record);
        } else {
            record.oid = known->oid;
            record.truck = known->truck;
        }
        if (one.look.empty()) DeleteRewardInfoForTruck(record.truck);
        else SaveTruckReward(record.truck, one.look, false);
        PutTruckState(record.truck, one.state);
        StoreObject(record);  // last: the others count as changes
    }
    LoadLiveryTrucks();
    if (EnsureSelectedTruckValid()) SaveProfile();
    ApplyFavoritesToTrucks();
    CompareLiveriesAgain();
}

}  // namespace game::Database
