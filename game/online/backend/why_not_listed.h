#pragma once

#include "game/framework/core/response.h"
#include "game/framework/localization/language_key.h"

namespace game {

// What a list says where its entries didn't come: the server's own reason if it has refused them.
LanguageKey WhyNotListed(const Response<>& failed);

}  // namespace game
