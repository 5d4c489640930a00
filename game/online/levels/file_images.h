#pragma once

#include "game/online/backend/cloud_func_options.h"
#include "game/online/community/content.h"

namespace game::ParseFileImageSourceUtil {

// A preview that lies on the backend. The texture goes with the last copy of its handle. A failure shows no dialog.
engine::Task<Response<IPreviewImageSource::Image>> GetImageAsync(std::optional<engine::Parse::File>, CloudFuncOptions,
                                                                 engine::Cancel);

}  // namespace game::ParseFileImageSourceUtil
