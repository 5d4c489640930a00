#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/core/task.h"
#include "game/framework/io/json.h"

// What support asks a player's machine for. Whoever calls has asked the player. Main thread.
namespace game {

struct DataRequest {
    std::string id, kind;  // "file", "playerprefs", "deviceinfo", "look" (to look into the game) or "script"
    std::string what;      // the file's path, the preferences' keys, or the script's lines
};

struct DataOutcome {
    std::optional<std::string> log, error = {};  // exactly one of the two is set
    Json::List attachments = {};
};

struct AskedFiles {
    int count = 0;
    int64_t bytes = 0;
};
AskedFiles LookAtFiles(const std::string& path);  // lists the files that would be sent, for the person who must decide

engine::Task<DataOutcome> FulfillFileRequest(std::string path);  // a folder goes as an archive. Never throws
engine::Task<bool> FulfillRequest(DataRequest);                  // tells the service what came of it. False: it did not hear
bool IsFulfillable(const std::string& kind);

}  // namespace game
