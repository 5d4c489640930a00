#include "game/data/livery/kept_liveries.h"

#include <algorithm>
#include <iterator>

#include "engine/assets/hash.h"
#include "game/data/livery/livery_restore.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/needed_pictures.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/livery/truck_state.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/framework/util/lineage.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::Database {

std::vector<KeptLivery> KeepLiveries() {
    std::vector<KeptLivery> kept;
    if (!ObjectDb()) return kept;
    for (const LiveryUnlocked& livery : ObjectDb()->All<LiveryUnlocked>()) {
        const auto look = GetTruckReward(livery.truck);
        kept.push_back({livery, look ? look->data : Bytes(), look ? look->before : Bytes(), PackTruckState(livery.truck)});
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
    const auto known = GetTruckReward(record.truck);
    if (one.look.empty()) {
        DeleteRewardInfoForTruck(record.truck);
    } else if (!known || known->data != one.look || known->before != one.lookBefore) {
        RewardInfo reward;
        reward.truckOID = record.truck, reward.data = one.look, reward.before = one.lookBefore;
        ReplaceObject(reward);
    }
    PutTruckState(record.truck, one.state);
    StoreObject(record);  // last, since storing the others counts as a change to this record
}

static void ShowAll() {
    LoadLiveryTrucks();
    NoteNeedsOfTrucks();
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
    return LookOf(KeptLivery{record, look ? look->data : Bytes(), {}, {}});
}

// Marks a truck as one that its player's server doesn't know yet.
static void SendAll(LiveryUnlocked& record) {
    record.lookChanges++, record.stateChanges++;
    record.lookUnsent = kWholeLook, record.stateUnsent = kWholeTruckState;
}

static KeptLivery NewCopy(KeptLivery original, const std::string& owner) {
    LiveryUnlocked& record = original.record;
    record.oid = 0, record.owner = owner;
    record.userLiveryTruckId = record.stateCopy = "";
    record.iconConfirmedHash = record.iconCapturedHash;  // the icon comes from the player who had it painted
    record.lookChangesSent = record.stateChangesSent = 0;
    SendAll(record);
    return original;
}

// Only what differs counts as changed here: the player's other machine may have changed the rest, and this one not know it yet.
static void TakeLook(KeptLivery& own, const KeptLivery& other) {
    LiveryUnlocked& record = own.record;
    int changed = 0;
    if (record.truckName != other.record.truckName) changed |= kTruckName;
    if (record.eventObjectId != other.record.eventObjectId) changed |= kPaint;
    if (own.look != other.look) {
        changed |= kCustomised;
        if (!(UnsentLook(record) & kCustomised)) own.lookBefore = own.look;
    }
    own.look = other.look;
    record.truckName = other.record.truckName;
    record.eventObjectId = other.record.eventObjectId;
    record.liveryKtx2Url = other.record.liveryKtx2Url;
    NoteLookChange(record, changed);
}

// Notes the present looks, if they have changed since the last copy. A state also depends on the one before: a player who goes
// back to an earlier name has gone on from the later one.
static void NoteLook(KeptLivery& one) {
    LiveryUnlocked& record = one.record;
    const auto goOnTo = [&](const std::string& look) {
        const std::string before = record.looks.empty() ? record.ownId : record.looks.back();
        Lineage::Note(record.looks, Sha256(AsBytes(before + look)).substr(0, 16));
        record.copiedLook = look;
    };
    if (record.looks.empty() && !record.copiedLook.empty())
        goOnTo(record.copiedLook);  // older games noted only the last one
    if (const std::string look = LookOf(one); record.looks.empty() || record.copiedLook != look) goOnTo(look);
}

static bool HasGoneOnFrom(const KeptLivery& one, const KeptLivery& earlier) {
    return std::ranges::count(one.record.looks, earlier.record.looks.back()) > 0;
}
static bool IsSameTruck(const KeptLivery& a, const KeptLivery& b) { return a.record.ownId == b.record.ownId; }
static bool LooksSame(const KeptLivery& a, const KeptLivery& b) {
    return IsSameTruck(a, b) && a.record.copiedLook == b.record.copiedLook;
}

// Finds the copy that one may replace with the other, or the other way round. A player may have several: if two have painted a
// truck, each keeps the other's beside their own.
static KeptLivery* CopyOf(const KeptLivery& original, std::vector<KeptLivery>& own) {
    const auto isCopy = [&](const KeptLivery& one) {
        return LooksSame(one, original) || HasGoneOnFrom(one, original) || HasGoneOnFrom(original, one);
    };
    auto copy = std::ranges::find_if(own, [&](const KeptLivery& one) { return IsSameTruck(one, original) && isCopy(one); });
    if (copy == own.end()) copy = std::ranges::find_if(own, isCopy);
    return copy == own.end() ? nullptr : &*copy;
}

// Brings the player's copy up to date, unless it has gone on by itself.
static void FollowLook(KeptLivery& copy, KeptLivery& original) {
    if (original.look.empty() && !copy.look.empty()) return;  // its career had no room for looks: see PackStore
    const bool isSame = LooksSame(copy, original);
    if (!isSame && HasGoneOnFrom(copy, original)) return;
    if (!isSame) TakeLook(copy, original);
    std::vector<std::string>& states = copy.record.looks;
    for (const std::string& state : original.record.looks) Lineage::Note(states, state);
    original.record.looks = states;
    copy.record.copiedLook = original.record.copiedLook;
}
static void Update(KeptLivery& copy, KeptLivery& original) {
    FollowLook(copy, original);
    const Bytes before = std::exchange(copy.state, {});
    MergeTruckState(copy.record.truck, original.state, 0);
    copy.state = PackTruckState(copy.record.truck);
    if (copy.state != before) copy.record.stateChanges++, copy.record.stateUnsent = kWholeTruckState;
}

void CopyLiveries(const std::string& from, const std::string& to, Along with) {
    const auto stored = [](const std::string& owner) { return owner == Ownership::kMachine ? "" : owner; };
    const std::string giver = stored(from), taker = stored(to);
    if (!ObjectDb() || giver == taker) return;
    std::vector<KeptLivery> originals = KeepLiveries(), own;
    for (KeptLivery& one : originals) NoteLook(one);
    std::ranges::copy_if(originals, std::back_inserter(own),
                         [&](const KeptLivery& one) { return one.record.owner == taker; });
    std::erase_if(originals, [&](const KeptLivery& one) { return one.record.owner != giver; });
    for (KeptLivery& original : originals) {
        const int number = original.record.truck;  // the career's results and favourites name the truck by it
        KeptLivery* copy = CopyOf(original, own);
        const bool isNew = !copy;
        if (isNew) {
            if (with == Along::PaintOfOwn) continue;
            // A friend's server may list any number. Half of the account's room stays for what is painted at home.
            if (with == Along::Paint && own.size() >= kMostInAccount / 2) continue;
            const bool isTaken = std::ranges::any_of(own, [&](const KeptLivery& one) { return IsSameTruck(one, original); });
            copy = &own.emplace_back(NewCopy(original, taker));
            if (isTaken) copy->record.ownId = RandomId();
        }
        if (with != Along::Career) {
            if (isNew) AddLiveryTruck(copy->record);
            else FollowLook(*copy, original);
            StoreObjects(original.record, copy->record);
            Put(*copy);
            continue;
        }
        if (isNew) {
            AddLiveryTruck(original.record);  // the painted truck there needs a new number here
        } else {
            Update(*copy, original);
            original.record.truck = copy->record.truck;
        }
        copy->record.truck = number;
        StoreObjects(original.record, copy->record);  // first, so that Put finds each record by its number
        Put(original), Put(*copy);
    }
    ShowAll();
}

}  // namespace game::Database
