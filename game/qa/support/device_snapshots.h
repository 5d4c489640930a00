#pragma once

#include <optional>
#include <string_view>

#include "engine/core/path.h"
#include "game/framework/io/json.h"

// Facts about a player's machine that support may need. Main thread.
namespace game {

Json::Map BuildChatContextJson();  // sent with the player's text: their place in the game, and the files it would send
Json::Map BuildDeviceInfoJson();
Json::Map BuildPlayerPrefsJson(std::string_view keys);  // keys stand one a line. Missing ones are null

// "persistentDataPath/Replays", also with temporaryCachePath and dataPath, or a whole path. Links are followed first. Throws
// ArgumentError for what lies elsewhere, and for files that never leave this machine.
engine::Path ResolveSandboxPath(std::string_view path);

}  // namespace game
