#pragma once

#include "game/framework/core/response.h"
#include "game/framework/localization/language_key.h"

namespace game {

// The text for a list that couldn't be loaded: the server's reason if it has refused, or else a general one.
LanguageKey WhyNotListed(const Response<>& failed);

}  // namespace game
