#pragma once

#include <optional>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/data/store/career_facts.h"
#include "game/data/store/salvage.h"

// The whole store as one zip archive, for the cloud.
namespace game::Database {

engine::Task<std::optional<engine::Bytes>> GetZippedDatabaseAsync();  // the archive leaves out dents. Nothing: it failed
// replaces the store with the archive's content; false: nothing has changed
engine::Task<bool> CreateDatabaseFromZip(engine::Bytes data);

bool HasCareer();                                                              // takes some milliseconds
std::optional<CareerFacts> CareerHere();                                       // some ms. Nothing: the store is closed
engine::Task<std::optional<CareerFacts>> LookIntoArchive(engine::Bytes data);  // nothing: the archive is damaged

// Call these on a worker. They throw if they fail, as when this is no archive of a store.
engine::Bytes PackStore(const engine::Path& store, const engine::Path& cache);
std::vector<StoredRecord> RecordsIn(engine::Bytes archive);
void UnpackStore(engine::Bytes archive, const engine::Path& folder);

}  // namespace game::Database
