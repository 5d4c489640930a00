#pragma once

#include <optional>

#include "engine/core/bytes.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/data/store/career_facts.h"

// The whole store as one zip archive, for the cloud.
namespace game::Database {

engine::Task<std::optional<engine::Bytes>> GetZippedDatabaseAsync();  // the archive leaves out dents. Nothing: it failed
engine::Task<bool> CreateDatabaseFromZip(engine::Bytes data);         // in place of the store; false: nothing has changed

bool HasCareer();                         // takes some milliseconds. Nothing: the store is closed
std::optional<CareerFacts> CareerHere();  // some ms. Nothing: the store is closed
engine::Task<std::optional<CareerFacts>> LookIntoArchive(engine::Bytes data);  // nothing: the archive is damaged

// On a worker. Both throw.
engine::Bytes PackStore(const engine::Path& store, const engine::Path& cache);
void UnpackStore(engine::Bytes archive, const engine::Path& folder);

}  // namespace game::Database
