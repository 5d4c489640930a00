#pragma once

#include <string>

#include "game/framework/localization/language_key.h"

// Places in results: 1st, 2nd, 3rd. Numbers below 1 stay numbers.
namespace game {

std::string ToFormattedOrdinal(int place);  // English
std::string ToLocalizedOrdinal(int place);  // in the language of the player
LanguageKey OrdinalKey(int place);          // for a place that is part of another text

}  // namespace game
