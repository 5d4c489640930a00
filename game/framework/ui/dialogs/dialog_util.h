#pragma once

#include <functional>

#include "game/framework/localization/language_key.h"

// What the player has to know or decide, from any place in the game. There are no dialogs yet: the log gets the message, and
// it counts as read.
namespace VYRFramework::DialogUtil {

void ShowInfoDialog(const LanguageKey& message, std::function<void()> dismissAction = {},
                    const LanguageKey& dismissKey = {});

}  // namespace VYRFramework::DialogUtil
