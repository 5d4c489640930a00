#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/core/task.h"
#include "game/editor/scopes/world_record.h"
#include "game/online/worlds/build_additions.h"

namespace game {

// Unpacked bytes of all files of a world together. The server takes no more. As many things as a game can show have some 12 MB,
// and as much again may have been added to their files.
inline constexpr std::size_t kLargestWorld = 64 << 20;

struct StoredFile {
    std::string url;  // empty: nothing was stored as a whole yet
    BuildAdditions additions;
};

struct FileSize {
    std::size_t whole = 0, added = 0;  // unpacked bytes
    std::size_t Sum() const { return whole + added; }
};

// By scope, as all here.
struct StoredFiles {
    WorldRecord::Files files = {};
    std::map<std::string, FileSize> sizes = {};
    std::set<std::string> damaged = {}, tooLarge = {};  // these aren't among `files`
};

// Reads files of a world. They come from anybody, and few bytes can stand for gigabytes: if all together are too large, the largest
// are left out, so that the rest can be seen, and the owner can put it right. `known`: others, which count as well. Nothing: the
// server can't be reached.
engine::Task<std::optional<StoredFiles>> ReadStored(std::map<std::string, StoredFile>,
                                                    std::map<std::string, FileSize> known = {});

}  // namespace game
