#pragma once

#include <optional>
#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"

// What happens to a store whose file is damaged: it is kept as a backup, and all that can still be read goes into a new one.
// The store must be closed. An error, such as a full disk, leaves the damaged store in its place.
namespace game::Database {

engine::Task<engine::Path> RecoverStoreAsync(std::string reason);  // gives the backup

// Where the career that could not be read lies, until the player has chosen how to go on. Meanwhile no copy in the cloud is
// written over.
std::optional<engine::Path> LostCareer();
void BeginAnew();  // the player has chosen: without it

}  // namespace game::Database
