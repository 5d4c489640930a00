#pragma once

#include <optional>
#include <string_view>

#include "engine/core/path.h"
#include "game/replay/music/music_catalog.h"

// The player's own pictures and songs, by the ids that edits know them by. Nothing imports any yet, so no id is known.
namespace game::ImportedMedia {

inline std::optional<engine::Path> MediaPath(std::string_view id) { return {}; }
inline const ReplayMusicCatalog::Song* MediaAnalysis(std::string_view id) { return nullptr; }

}  // namespace game::ImportedMedia
