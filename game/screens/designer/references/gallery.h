#pragma once

#include <cstddef>
#include <limits>
#include <string>
#include <vector>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"

namespace engine {
class Texture;
}

namespace game::GalleryImageLoader {

inline constexpr std::size_t kAnySize = std::numeric_limits<std::size_t>::max();

// The player chooses a picture among their files. It can be read, and is the caller's. nullptr: none was chosen, or it is
// no picture or larger than `mostBytes`, which the player has been told.
engine::Task<engine::Texture*> Pick(LanguageKey title, std::size_t mostBytes = kAnySize);

// Pick in two steps, for code that accepts other files, too. Empty: the player has chosen none.
engine::Task<engine::Path> PickFile(LanguageKey title, std::vector<std::string> others);
engine::Texture* Load(const engine::Path&, std::size_t mostBytes = kAnySize);

}  // namespace game::GalleryImageLoader
