#include "game/data/records/database_assets.h"

#include <fmt/format.h>

#include <algorithm>
#include <deque>
#include <unordered_map>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/data/records/catalogue.h"

using namespace engine;

namespace game::DatabaseAssets {

static std::deque<TruckAsset> entries;  // all that were ever added; they never move
static std::unordered_map<int, TruckAsset*> byOID;

static void Add(std::vector<TruckAsset*>& list, TruckAsset& truck) {
    truck.index = int(list.size());
    list.push_back(&truck);
    byOID.clear();
}

TruckAsset& AddTruck(TruckAsset added) {
    TruckAsset& truck = entries.emplace_back(std::move(added));
    AllTrucksUnfiltered.push_back(&truck);
    if (!truck.devOnly) Add(AllTrucks, truck);
    else Log::Info(fmt::format("[DatabaseAssets] Skipping dev-only truck '{}' (OID:{})", truck.displayName, truck.oid));
    return truck;
}

TruckAsset& AddLivery(TruckAsset added) {
    TruckAsset& truck = entries.emplace_back(std::move(added));
    truck.isTemplate = truck.isLivery = true;
    if (!truck.devOnly) Add(AllLiveryTemplates, truck);
    else Log::Info(fmt::format("[DatabaseAssets] Skipping dev-only livery '{}' (OID:{})", truck.displayName, truck.oid));
    return truck;
}

void RemoveTruck(int oid) {
    const auto isIt = [oid](const TruckAsset* truck) { return truck->oid == oid; };
    std::erase_if(AllTrucks, isIt);
    std::erase_if(AllTrucksUnfiltered, isIt);
    byOID.clear();
}

TruckAsset* TryGetTruck(int oid) {
    if (byOID.empty()) {
        for (TruckAsset* truck : AllTrucks) byOID.emplace(truck->oid, truck);
        for (TruckAsset* truck : AllLiveryTemplates) byOID.emplace(truck->oid, truck);
    }
    const auto found = byOID.find(oid);
    return found == byOID.end() ? nullptr : found->second;
}

LevelAsset& LevelByIndex(int index) {
    return index >= 0 && index < int(AllLevels.size()) ? AllLevels[index] : AllLevels.at(0);
}

void Apply() {
    AllTrucks.clear();
    AllTrucksUnfiltered.clear();
    AllLiveryTemplates.clear();
    AllUpgrades.clear();
    AllChampionships.clear();
    AllLevels.clear();
    AllEvents.clear();
    byOID.clear();
    entries.clear();

    AddTrucks();
    AddLiveryTemplates();
    AddUpgrades();
    AddCareer();
}

static const StartupHook apply{Startup::BeforeFirstScene, &Apply};

}  // namespace game::DatabaseAssets
