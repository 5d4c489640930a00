#pragma once

#include "engine/assets/zip.h"
#include "engine/core/path.h"

// Packs whole folders. Any thread: best a worker.
namespace game::SharpZip {

engine::Bytes Compress(const engine::Path& folder, int level);

// All files below the folder, by their paths in it. One that vanishes or must not be read leaves a note in its place.
void AddFolder(engine::ZipWriter&, const engine::Path& folder, bool (*wanted)(const engine::Path& file) = nullptr);

}  // namespace game::SharpZip
