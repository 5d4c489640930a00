#pragma once

#include <vector>

#include "game/data/records/media.h"
#include "game/data/records/profile.h"
#include "game/data/records/waiting.h"
#include "game/data/store/record_store.h"

// What lies in the store without being part of a career: options, replays, posters, and what waits for the server. So it
// outlasts the store when another career comes into its place. Painted trucks do, too: see kept_liveries.h.
namespace game::Database {

struct KeptRecords {
    std::vector<SystemProperty> options;
    std::vector<PosterSlotAssignment> posters;
    std::vector<StoredReplay> replays;
    std::vector<ReplayAIAsset> assets;
    std::vector<KeptLeagueRun> runs;
    std::vector<OpenPrizeClaim> claims;
};
KeptRecords KeepRecords();  // of the open store
void PutRecords(RecordStore&, const KeptRecords&);

}  // namespace game::Database
