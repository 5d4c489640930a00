#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/bytes.h"
#include "engine/core/date_time.h"
#include "engine/core/path.h"
#include "engine/core/task.h"

// Names and pictures for saved games.
namespace game::CloudSaveUtility {

std::string GetSaveDisplayName(engine::DateTime saveDate);  // "Today", "1 week 1 day ago"
std::string GenerateUniqueFilename(bool isAutoSave);        // "AUTOSAVE_2031-05-04": the same all day

// The name of a saved game tells where it is stored.
constexpr bool IsFromElsewhere(std::string_view name) { return name.contains('.'); }  // whether another machine saved it
// Whether it is on this machine, not in the account
constexpr bool LiesHere(std::string_view name) { return name.contains('~'); }

engine::Path FolderHere();  // the folder of the saved games on this machine. Players can copy an exported one into it

// The screen, no taller than this, and without the settings that lie over it. Nothing while it is black, between two scenes.
engine::Task<std::optional<engine::Bytes>> CaptureThumbnailPngAsync(int textureHeight);

}  // namespace game::CloudSaveUtility
