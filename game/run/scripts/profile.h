#pragma once

#include "game/scripting/ide/profile.h"

namespace game {

// The game's scripts as the editor's page and the assistant get to know them.
struct KrbScriptingProfile {
    static ScriptingProfile Create();
};

}  // namespace game
