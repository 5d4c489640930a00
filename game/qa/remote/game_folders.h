#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "engine/assets/zip.h"
#include "engine/core/path.h"
#include "game/qa/remote/remote_route.h"

namespace game {

// The "path" of a request, in one of the game's own folders. Throw ArgumentError for any other.
engine::Path ReadablePath(const RemoteRequest&);
engine::Path WritablePath(const RemoteRequest&);

engine::Bytes Base64Body(const RemoteRequest&);                        // throws ArgumentError
std::vector<std::string> PrefixesIn(std::string_view commaSeparated);  // without blanks
bool BeginsWithAny(const engine::Path& folder,
                   const std::vector<std::string>& prefixes);  // compares the folder's own name, and ignores case

constexpr engine::ZipLimits kFolderLimits{.files = 50'000};  // limits for packing and unpacking

// The state of a folder that is being packed into an archive. Other threads may read it.
struct Packing {
    engine::Path folder;
    engine::ZipLimits limits = kFolderLimits;
    std::vector<std::string> without = {};  // folders whose names begin like this are left out
    std::atomic<int> files = 0;
    std::atomic<int64_t> bytes = 0;
    std::atomic<bool> cancelled = false;
};

// An archive that nobody has fetched yet. It is deleted together with this object.
struct WorkFile {
    WorkFile();
    ~WorkFile();
    WorkFile(const WorkFile&) = delete;

    engine::Path path;
};
void Pack(Packing&, const WorkFile&);  // throws Error beyond the limits, and when it is cancelled

// An archive takes the place of a folder, or joins it. If it can't take the place, the folder stays as it was. If it brings
// // another save, the game goes on with that.
struct Unpacking {
    engine::Path folder;
    bool clear = true;
    std::vector<std::string> kept = {};  // beginnings of the names of its own folders that stay
};
engine::Task<> Unpack(Unpacking, engine::Bytes archive);

}  // namespace game
