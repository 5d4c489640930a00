#pragma once

#include "engine/core/task.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"

namespace game {

// The truck of this number in the catalogue; below 1, the player's. nullptr: there is none.
inline engine::Task<const TruckAsset*> FindBenchTruck(int oid) {
    if (!Database::Opened()) co_await Database::OpenAsync();
    if (oid < 1 && Database::profile) oid = Database::profile->truck;
    co_return oid < 1 ? nullptr : DatabaseAssets::TryGetTruck(oid);
}

}  // namespace game
