#pragma once

#include <exception>

#include "game/framework/localization/language_key.h"

namespace game {

// What the player reads when a level did not load. Null: nobody knows why.
LanguageKey LevelLoadFailure(const std::exception_ptr& = {});

}  // namespace game
