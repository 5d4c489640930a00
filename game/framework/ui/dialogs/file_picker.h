#pragma once

#include <string>
#include <vector>

#include "engine/assets/files.h"
#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"

namespace game {

// The player chooses a file in a dialog of the desktop. Empty: they chose none, or were told why they can't. `failed` is shown
// when the dialog doesn't work.
engine::Task<engine::Path> PickFile(std::string title, std::vector<std::string> extensions, LanguageKey failed);

}  // namespace game
