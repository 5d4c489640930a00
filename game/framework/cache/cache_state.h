#pragma once

#include "game/framework/cache/cache_manifest.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/cache/scrambler.h"

// State that the files of this folder share.
namespace game::FileCache {

extern CacheManifest manifest;
extern Scrambler scrambler;

engine::Path RootOf(CacheTier);
std::string FileNameOf(std::string_view key);          // throws ArgumentError for what is no plain name
engine::Path PathOf(CacheTier, std::string_view key);  // throws ArgumentError, too
void RecordAccess(const CacheEntry&, bool isWritten = false);
void TrimAfterWriting(std::uintmax_t bytes);  // to the temporary tier, which servers could fill while the game runs
void MoveFile(const engine::Path& from, const engine::Path& to);  // replaces an existing file. Also works between two disks

}  // namespace game::FileCache

namespace game::NeededFiles {

void Load();
void Save();  // if anything has changed

}  // namespace game::NeededFiles
