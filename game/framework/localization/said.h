#pragma once

#include <string>

#include "game/framework/localization/language.h"

namespace game {

// Translates an English text that is its own key into the player's language.
inline std::string Said(std::string_view english) {
    return Language::GetTranslation(LanguageKey(std::string(english), std::string(english)));
}

}  // namespace game
