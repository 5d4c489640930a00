#pragma once

#include "engine/core/path.h"
#include "game/online/backend/cloud_func_options.h"
#include "game/online/community/content.h"

namespace game::ParseFileImageSourceUtil {

// The address of a picture that comes with the game: this, and its name in the content.
inline constexpr std::string_view kShipped = "content:";
// The beginning of the address of a picture that belongs to a level on this machine. The file's name in the folder of the
// player's levels follows.
inline constexpr std::string_view kOfLocalLevel = "level:";
engine::Path LocalLevelFolder();

// A preview that lies on the backend, or in the content. The texture goes with the last copy of its handle. A failure shows no dialog.
engine::Task<Response<IPreviewImageSource::Image>> GetImageAsync(std::optional<engine::Parse::File>, CloudFuncOptions,
                                                                 engine::Cancel);

}  // namespace game::ParseFileImageSourceUtil
