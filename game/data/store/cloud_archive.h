#pragma once

#include <optional>

#include "engine/core/bytes.h"
#include "engine/core/task.h"

// The whole store as one zip archive, for the cloud.
namespace game::Database {

engine::Task<std::optional<engine::Bytes>> GetZippedDatabaseAsync();  // without dents; nothing: it failed
engine::Task<bool> CreateDatabaseFromZip(engine::Bytes data);         // in place of the store; false: nothing has changed

}  // namespace game::Database
