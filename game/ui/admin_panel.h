#pragma once

#include "game/framework/ui/dialogs/dialog_util.h"

// The tools of administrators. There are none yet.
namespace game::AdminPanel {

inline void Open() { DialogUtil::ShowInfoDialog(LanguageKey::Raw("This build has no administrator panel.")); }

}  // namespace game::AdminPanel
