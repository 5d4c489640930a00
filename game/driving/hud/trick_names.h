#pragma once

#include "game/driving/tricks/trick.h"
#include "game/framework/localization/language_key.h"

namespace game {

LanguageKey NameOf(const Trick&);  // "SKY WHEELIE", as the player's language has it

}  // namespace game
