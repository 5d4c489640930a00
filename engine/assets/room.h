#pragma once

#include <functional>

#include "engine/core/path.h"

namespace engine::Files {

// Called on any thread when a disk is full, with a folder there. True: it has deleted something, so the file is written once more.
inline std::function<bool(const Path& folder)> makeRoom;

}  // namespace engine::Files
