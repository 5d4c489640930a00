#pragma once

#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

inline const LanguageKey kNoConnection{"online_no_connection", "There is no connection to the server."};

// For a dialog's buttons that need an account. True: somebody is signed in, perhaps only now. The dialog makes way for the
// login menu, which could not take the keys from it. Without a backend the player is told so.
engine::Task<bool> SignInOver(engine::Ref<UXMLDialog>);

}  // namespace game
