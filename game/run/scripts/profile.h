#pragma once

#include "game/scripting/ide/profile.h"

namespace game {

// Describes the game's scripting to the editor's page and to the assistant.
struct KrbScriptingProfile {
    static ScriptingProfile Create();
};

}  // namespace game
