#include "game/data/store/truck_damage.h"

#include <algorithm>

#include "engine/core/log.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/truck_state.h"
#include "game/data/store/database.h"

using namespace engine;

namespace game::Database {

void CondenseDamageData(DamageInfo& damage) {
    constexpr std::size_t kMostHits = 100;
    damage.hits.resize(std::min(damage.hits.size(), kMostHits));
    std::erase_if(damage.hits, [](const GameEntities::Hit& hit) { return hit.position == Vec3(); });
}

std::optional<DamageInfo> GetTruckDamage(int truckOID) {
    try {
        RecordStore* const store = ObjectDb();
        if (!store) return {};
        std::vector<DamageInfo> found = store->WithKey<DamageInfo>(std::to_string(truckOID));
        if (found.empty()) return {};
        CondenseDamageData(found.front());
        return std::move(found.front());
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
        return {};
    }
}

void SaveTruckDamage(int truckOID, DamageInfo damage) {
    damage.truckOID = truckOID;
    CondenseDamageData(damage);
    const bool isPainted = GetLiveryUnlockedRecord(truckOID).has_value();
    const Bytes before = isPainted ? PackTruckState(truckOID) : Bytes();
    try {
        ReplaceObject(damage);
        if (isPainted && PackTruckState(truckOID) != before) LiveryStateChanged(truckOID, kTruckDamage);
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
}

}  // namespace game::Database
