#pragma once

#include <string>
#include <vector>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"

namespace engine {
class Texture;
}

namespace game::GalleryImageLoader {

// The player chooses a picture among their files. It can be read, and is the caller's. nullptr: none was chosen, or it is
// no picture, which the player has been told.
engine::Task<engine::Texture*> Pick(LanguageKey title);

// Pick in two steps, for code that accepts other files, too. Empty: the player has chosen none.
engine::Task<engine::Path> PickFile(LanguageKey title, std::vector<std::string> others);
engine::Texture* Load(const engine::Path&);

}  // namespace game::GalleryImageLoader
