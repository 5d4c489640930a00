#pragma once

#include <optional>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/date_time.h"
#include "engine/core/task.h"

// Names and pictures for saved games.
namespace game::CloudSaveUtility {

std::string GetSaveDisplayName(engine::DateTime saveDate);  // "Today", "1 week 1 day ago"
std::string GenerateUniqueFilename(bool isAutoSave);        // "AUTOSAVE_2031-05-04": the same all day

// The screen, no taller than this, and without the settings that lie over it.
engine::Task<std::optional<engine::Bytes>> CaptureThumbnailPngAsync(int textureHeight);

}  // namespace game::CloudSaveUtility
