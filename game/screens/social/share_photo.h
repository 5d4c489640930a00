#pragma once

#include <string>

#include "engine/core/object.h"
#include "engine/core/task.h"
#include "game/framework/core/response.h"

namespace engine {
class Behaviour;
}

namespace game::SharePhoto {

// Saves the screen, as it is at the end of this frame, among the player's pictures, and opens their folder. False: that has
// failed.
engine::Task<bool> SaveScreenAsync();
// Does the same, and shows a card at the upper right that says where the photo is. The card goes when `screen` closes
engine::Task<bool> ShareScreenAsync(engine::Ref<const engine::Behaviour> screen);

// Uploads a screenshot, and copies its address to the clipboard. Anybody with the address can see the picture. The player is
// told.
engine::Task<Response<std::string>> UploadScreenAsync();

}  // namespace game::SharePhoto
