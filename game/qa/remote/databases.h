#pragma once

#include <optional>
#include <string>

#include "engine/core/path.h"

namespace game {

// A file of a database as JSON, for people who open an archive. Returns nothing if the file is of an unknown kind. Throws
// when it is damaged. Any thread.
std::optional<std::string> DatabaseAsText(const engine::Path& file);

}  // namespace game
