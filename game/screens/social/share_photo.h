#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/render/image.h"
#include "game/framework/core/response.h"

namespace game::SharePhoto {

// The screen as it is at the end of this frame goes among the player's pictures, and their folder opens. False: it did not.
engine::Task<bool> SaveScreenAsync();
engine::Task<bool> ShareScreenAsync();  // likewise, and a card at the upper right says where the photo is
engine::Task<bool> ShareImageAsync(engine::Image);

// Uploads a screenshot, and copies its address to the clipboard. Anybody with the address can see the picture. The player is
// told.
engine::Task<Response<std::string>> UploadScreenAsync();

}  // namespace game::SharePhoto
