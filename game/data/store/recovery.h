#pragma once

#include <string>

#include "engine/core/task.h"

// What happens to a store whose file is damaged: it is kept as a backup, and all that can still be read goes into a new one.
// The store must be closed. An error, such as a full disk, leaves the damaged store in its place.
namespace game::Database {

engine::Task<> RecoverStoreAsync(std::string reason);

}  // namespace game::Database
