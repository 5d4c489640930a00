#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "engine/assets/zip.h"
#include "engine/core/path.h"
#include "game/qa/remote/remote_route.h"

namespace game {

engine::Path ReadablePath(const RemoteRequest&);  // its "path", in one of the game's own folders. Throws ArgumentError

// A folder on its way into an archive, also seen from other threads.
struct Packing {
    engine::Path folder;
    engine::ZipLimits limits = {};
    std::vector<std::string> without = {};  // beginnings of folders' names, in any letter case
    std::atomic<int> files = 0;
    std::atomic<int64_t> bytes = 0;
    std::atomic<bool> cancelled = false;
};
engine::Bytes Pack(Packing&);  // throws Error beyond the limits, and when it is cancelled

}  // namespace game
