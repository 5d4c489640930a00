#pragma once

#include <string>

#include "game/framework/localization/language.h"

namespace game {

// In the player's language: an English text that is its own key.
inline std::string Said(std::string_view english) {
    return Language::GetTranslation(LanguageKey(std::string(english), std::string(english)));
}

}  // namespace game
