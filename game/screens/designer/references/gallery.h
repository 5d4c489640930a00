#pragma once

#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"

namespace engine {
class Texture;
}

namespace game::GalleryImageLoader {

// The player chooses a picture among his files. It can be read, and is the caller's. nullptr: he chose none, or it is no
// picture, which he has been told.
engine::Task<engine::Texture*> Pick(LanguageKey title);

}  // namespace game::GalleryImageLoader
