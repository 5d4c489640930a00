#pragma once

#include <optional>
#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"

// Repairs a store whose file is damaged: the file is kept as a backup, and everything readable is copied into a new one. The
// store must be closed. After an error, such as a full disk, the damaged store is still there.
namespace game::Database {

engine::Task<engine::Path> RecoverStoreAsync(std::string reason);  // returns the path of the backup

// Where the career that could not be read lies, until the player has chosen how to go on. Meanwhile no copy in the cloud is
// written over.
std::optional<engine::Path> LostCareer();
void BeginAnew();  // the player has chosen to begin anew, without the lost career

}  // namespace game::Database
