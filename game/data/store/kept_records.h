#pragma once

#include <vector>

#include "game/data/records/media.h"
#include "game/data/records/profile.h"
#include "game/data/records/waiting.h"
#include "game/data/store/record_store.h"

// Keeps data in the store that isn't part of a career, when another career replaces the store: options, replays, posters,
// and what waits for the server. For painted trucks, see kept_liveries.h.
namespace game::Database {

struct KeptRecords {
    std::vector<SystemProperty> options;
    std::vector<PosterSlotAssignment> posters;
    std::vector<StoredReplay> replays;
    std::vector<ReplayAIAsset> assets;
    std::vector<KeptLeagueRun> runs;
    std::vector<KeptScore> scores;
    std::vector<OpenPrizeClaim> claims;
};
KeptRecords KeepRecords();  // reads them from the open store
void PutRecords(RecordStore&, const KeptRecords&);

}  // namespace game::Database
