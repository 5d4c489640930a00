#pragma once

#include "engine/core/path.h"

namespace game {

// Files that never leave this machine, whoever asks: with them others could go on where its player is signed in, open that
// player's saved games, or look into their game. The preferences hold the parents' password.
inline bool IsSecretFile(const engine::Path& file) {
    const engine::Path name = file.filename();
    return file.extension() == ".key" || name == "device_id" || name == "preferences" || name == "remote.curl";
}

}  // namespace game
