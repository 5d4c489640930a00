#pragma once

#include "game/scripting/ide/profile.h"

namespace game {

// Tells an editor service which build of the game it talks to.
struct ScriptBundleStamp {
    std::string bundleId{};  // the same for all builds that give authors the same documentation
    std::string gameVersion{};

    static ScriptBundleStamp Of(const ScriptingProfile&, std::string gameVersion);
};

}  // namespace game
