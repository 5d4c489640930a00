#include "game/data/livery/kept_liveries.h"

#include <algorithm>

#include "engine/assets/hash.h"
#include "game/data/livery/livery_restore.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/livery/truck_state.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/ownership.h"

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
    return (!a.ownId.empty() && a.ownId == b.ownId && a.owner == b.owner) ||
           (!a.userLiveryTruckId.empty() && a.userLiveryTruckId == b.userLiveryTruckId);
}

// Marks all changes to the truck as sent, so that the server's state counts: what the career remembers is older.
static void TrustServer(LiveryUnlocked livery) {
    livery.lookChangesSent = livery.lookChanges;
    livery.stateChangesSent = livery.stateChanges;
    livery.stateUnsent = 0;
    livery.stateCopy.clear();
    StoreObject(livery);
}

// Stores the truck's record, and all else that the store finds by the truck's number.
static void Put(const KeptLivery& one) {
    LiveryUnlocked record = one.record;
    if (one.look.empty()) DeleteRewardInfoForTruck(record.truck);
    else SaveTruckReward(record.truck, one.look, false);
    PutTruckState(record.truck, one.state);
    StoreObject(record);  // last, since storing the others counts as a change to this record
}

static void ShowAll() {
    LoadLiveryTrucks();
    if (!Truck(profile->truck) && EnsureSelectedTruckValid()) SaveProfile();
    ApplyFavoritesToTrucks();
    CompareLiveriesAgain();
}

void BringLiveriesBack(const std::vector<KeptLivery>& kept, bool areAll) {
    const auto all = ObjectDb()->All<LiveryUnlocked>();
    for (const LiveryUnlocked& known : all) {
        if (std::ranges::any_of(kept, [&](const KeptLivery& one) { return IsSame(one.record, known); })) continue;
        if (areAll) DeleteLiveryUnlockedRecord(known);
        else TrustServer(known);
    }

    for (KeptLivery one : kept) {
        const auto known = std::ranges::find_if(all, [&](const LiveryUnlocked& other) { return IsSame(other, one.record); });
        one.record.oid = 0;
        if (known == all.end()) {
            AddLiveryTruck(one.record);
        } else {
            one.record.oid = known->oid;
            one.record.truck = known->truck;
        }
        Put(one);
    }
    ShowAll();
}

// ---- Copies

static std::string LookOf(const KeptLivery& one) {
    const LiveryUnlocked& record = one.record;
    return Sha256(AsBytes(record.truckName + '\n' + record.eventObjectId + '\n' + Sha256(one.look))).substr(0, 16);
}
std::string LookOf(const LiveryUnlocked& record) {
    const auto look = GetTruckReward(record.truck);
    return LookOf(KeptLivery{record, look ? look->data : Bytes(), {}});
}

// Marks a truck as one that its player's server doesn't know yet.
static void SendAll(LiveryUnlocked& record) {
    record.lookChanges++, record.stateChanges++;
    record.lookUnsent = kWholeLook, record.stateUnsent = kWholeTruckState;
}

static KeptLivery NewCopy(KeptLivery original, const std::string& owner, bool isOther) {
    LiveryUnlocked& record = original.record;
    record.oid = 0, record.owner = owner;
    if (isOther) record.ownId = RandomId();
    record.userLiveryTruckId = record.stateCopy = "";
    record.iconConfirmedHash = record.iconCapturedHash;  // the icon comes from the player who had it painted
    record.lookChangesSent = record.stateChangesSent = 0;
    SendAll(record);
    return original;
}

static void TakeLook(KeptLivery& own, const KeptLivery& other) {
    own.look = other.look;
    own.record.truckName = other.record.truckName;
    own.record.eventObjectId = other.record.eventObjectId;
    own.record.liveryKtx2Url = other.record.liveryKtx2Url;
}

void CopyLiveries(const std::string& from, const std::string& to) {
    const auto stored = [](const std::string& owner) { return owner == Ownership::kMachine ? "" : owner; };
    const std::string giver = stored(from), taker = stored(to);
    if (!ObjectDb() || giver == taker) return;
    const std::vector<KeptLivery> all = KeepLiveries();
    for (KeptLivery original : all) {
        if (original.record.owner != giver) continue;
        const auto known = std::ranges::find_if(all, [&](const KeptLivery& one) {
            return one.record.owner == taker && one.record.ownId == original.record.ownId;
        });
        const std::string look = LookOf(original), ownLook = known == all.end() ? "" : LookOf(*known);
        const bool isNewer = look != original.record.copiedLook && look != ownLook;
        const bool isOther = known != all.end() && isNewer && ownLook != known->record.copiedLook;

        KeptLivery copy = known == all.end() || isOther ? NewCopy(original, taker, isOther) : *known;
        const int number = original.record.truck;  // the career's results and favourites name the truck by it
        if (copy.record.oid) {
            if (isNewer) TakeLook(copy, original);
            copy.state = original.state;
            SendAll(copy.record);
            original.record.truck = copy.record.truck;
        } else {
            AddLiveryTruck(original.record);  // the painted truck there needs a new number here
        }
        copy.record.truck = number;
        original.record.copiedLook = look, copy.record.copiedLook = LookOf(copy);
        StoreObjects(original.record, copy.record);  // first, so that Put finds each record by its number
        Put(original), Put(copy);
    }
    ShowAll();
}

}  // namespace game::Database
