#include "game/data/store/kept_records.h"

#include <algorithm>

#include "game/data/store/database.h"
#include "game/data/store/settings.h"

namespace game::Database {

// What players have marked in their collection is the only setting that is part of a career.
static bool IsOption(const SystemProperty& property) { return property.type != int(SystemPropertyEnum::TruckFavorites); }

KeptRecords KeepRecords() {
    KeptRecords kept;
    const auto take = [](auto& records) {
        using T = std::ranges::range_value_t<decltype(records)>;
        records = ObjectDb()->Where<T>([](const T&) { return true; });
    };
    if (!ObjectDb()) return kept;
    take(kept.posters), take(kept.replays), take(kept.assets), take(kept.runs), take(kept.scores), take(kept.claims);
    kept.options = ObjectDb()->Where<SystemProperty>(&IsOption);
    return kept;
}

void PutRecords(RecordStore& store, const KeptRecords& kept) {
    const auto replace = [&store]<class T>(const std::vector<T>& records, auto isOld) {
        for (const T& old : store.Where<T>(isOld)) store.Remove(old);
        for (T record : records) {
            record.oid = 0;
            store.Put(record);
        }
    };
    // Players who have no records here keep those that the store brings: this machine's own store may have been lost.
    const auto replaceOfThoseHere = [&]<class T>(const std::vector<T>& records) {
        replace(records, [&](const T& old) { return std::ranges::count(records, old.userId, &T::userId) > 0; });
    };
    replaceOfThoseHere(kept.replays), replaceOfThoseHere(kept.assets);
    // The account has the posters, and a player who has taken theirs down has none here either.
    replace(kept.posters, [](const PosterSlotAssignment&) { return true; });
    // An old career remembers runs and claims that the server has answered since.
    replace(kept.runs, [](const KeptLeagueRun&) { return true; });
    replace(kept.scores, [](const KeptScore&) { return true; });
    replace(kept.claims, [](const OpenPrizeClaim&) { return true; });
    replace(kept.options, &IsOption);
    store.Flush();
}

}  // namespace game::Database
