#include "game/data/store/trucks.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/records/results.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/achievements.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"

using namespace engine;

namespace game::Database {

using DatabaseAssets::AllTrucks;

template <class F> static TruckAssets TrucksThat(F fit) {
    TruckAssets found;
    std::ranges::copy_if(AllTrucks, std::back_inserter(found), fit);
    return found;
}

// ---- Lists

TruckAssets Trucks() {
    TruckAssets trucks = AllTrucks;
    std::ranges::sort(trucks, {},
                      [](const TruckAsset* truck) { return std::tuple(!truck->isInApp, truck->cost, truck->index); });
    return trucks;
}

TruckAssets Trucks(std::span<const ChampionshipEntrant> entrants) {
    TruckAssets trucks;
    for (TruckAsset* truck : Trucks())
        trucks.insert(trucks.end(), std::ranges::count(entrants, truck->oid, &ChampionshipEntrant::truck), truck);
    return trucks;
}

TruckAssets TruckList() {
    std::unordered_map<int, DateTime> since;
    if (RecordStore* store = ObjectDb())
        for (const TruckUnlocked& unlocked : store->All<TruckUnlocked>()) since[unlocked.truck] = unlocked.modified;
    TruckAssets trucks = AllTrucks;
    std::ranges::sort(trucks, {}, [&](const TruckAsset* truck) {
        const auto found = since.find(truck->oid);
        return std::pair(found == since.end() ? DateTime::Largest() : found->second, truck->oid);
    });
    return trucks;
}

TruckAssets GetTrucks() {
    std::unordered_set<int> owned;
    if (RecordStore* store = ObjectDb()) {
        for (const TruckUnlocked& unlocked : store->All<TruckUnlocked>()) owned.insert(unlocked.truck);
        for (const LiveryUnlocked& unlocked : LiveriesUnlocked()) owned.insert(unlocked.truck);
    }
    for (TruckAsset* truck : AllTrucks) truck->unlocked = owned.contains(truck->oid);
    return AllTrucks;
}

// Too small, or too old, to race against the others.
static constexpr int kNeverCompete[] = {43, 44, 45, 46, 49, 50, 54};

TruckAssets Trucks(int numberOfTrucks, bool addPlayer, TruckAsset* playerTruck) {
    TruckAssets eligible = Trucks(), drawn;
    std::erase_if(eligible, [&](const TruckAsset* truck) {
        return std::ranges::count(kNeverCompete, truck->oid) || (playerTruck && truck->oid == playerTruck->oid);
    });
    while (int(drawn.size()) < numberOfTrucks && !eligible.empty()) {
        const auto next = eligible.begin() + Random::Shared().Range(0, int(eligible.size()));
        drawn.push_back(*next);
        eligible.erase(next);
    }
    if (addPlayer) drawn.push_back(playerTruck);
    return drawn;
}

// ---- Trucks of the player

bool IsTruckUnlocked(int oid) {
    const TruckAsset* const truck = Truck(oid);
    if (truck && truck->isInApp && !truck->isLivery) return true;
    try {
        RecordStore* const store = ObjectDb();
        return store && (store->First<TruckUnlocked>([=](const auto& unlocked) { return unlocked.truck == oid; }) ||
                         GetLiveryUnlockedRecord(oid));
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
        return false;
    }
}

TruckAssets UnlockedTrucks() {
    GetTrucks();
    return TrucksThat([](const TruckAsset* truck) { return truck->unlocked || (truck->isInApp && !truck->isLivery); });
}

void SetUnlockedTruck(int truck) {
    StoreObject(TruckUnlocked(truck));
    CheckAchievementOwn5Trucks();
}

bool EnsureSelectedTruckValid() {
    if (Truck(profile->truck) && IsTruckUnlocked(profile->truck)) return false;
    const TruckAssets unlocked = UnlockedTrucks();
    profile->truck = unlocked.empty() ? 0 : (*std::ranges::min_element(unlocked, {}, &TruckAsset::cost))->oid;
    return true;
}

TruckAsset* FindLastTruckUsed() {
    if (!ConfirmDatabase()) return nullptr;
    const Result* latest = nullptr;
    const auto drag = ObjectDb()->All<DragResult>();
    const auto sideBySide = ObjectDb()->All<SideBySideResult>();
    const auto freestyle = ObjectDb()->All<FreestyleResult>();
    const auto consider = [&](const Result& result) {
        if (!latest || result.modified > latest->modified) latest = &result;
    };
    std::ranges::for_each(drag, consider);
    std::ranges::for_each(sideBySide, consider);
    std::ranges::for_each(freestyle, consider);
    TruckAsset* const truck = latest ? Truck(latest->truck) : nullptr;
    return truck && truck->unlocked ? truck : nullptr;
}

// ---- New trucks

TruckAssets NewTrucks() {
    const Version seen(profile->latestTruckSeenVersion);
    return TrucksThat([&](const TruckAsset* truck) { return truck->addedVersion.CompareTo(seen) >= 0; });
}

TruckAssets UnseenTrucks(int startingFrom) {
    const int latest = Preferences::Int("LATEST_TRUCK_SHOWN", startingFrom - 1);
    return TrucksThat([=](const TruckAsset* truck) { return truck->oid > latest; });
}

void CheckAchievementOwn5Trucks() {
    if (UnlockedTrucks().size() >= 5) ReportAchievement("OWN5");
}

}  // namespace game::Database
