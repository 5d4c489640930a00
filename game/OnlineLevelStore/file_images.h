#pragma once

#include "game/OnlineLevelStore/names.h"
#include "game/OnlineServices/CommunityContent/content.h"
#include "game/OnlineServices/Parse/cloud_func_options.h"

namespace KRB::OnlineLevelStore::ParseFileImageSourceUtil {

// A preview that lies on the backend. The texture goes with the last copy of its handle. A failure shows no dialog.
engine::Task<Response<IPreviewImageSource::Image>> GetImageAsync(std::optional<engine::Parse::File>, CloudFuncOptions,
                                                                 engine::Cancel);

}  // namespace KRB::OnlineLevelStore::ParseFileImageSourceUtil
