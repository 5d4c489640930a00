#pragma once

#include "game/scripting/ide/mods/level_host.h"
#include "game/scripting/ide/mods/sync.h"

namespace game {

// Answers what the editor's page asks about the scripts of the level: "create", "rename" and "delete" by their files, and
// "level", "add", "set", "move", "default", "remove" and "update" for its panel. On worker threads; all that touches the
// game is done on the main thread.
class ModIdeEntries {
public:
    ModIdeEntries(IModLevelHost& host, ModWorkspaceSync& sync) : host_(host), sync_(sync) {}

    std::string Handle(const std::string& requestJson);

    static Json::Map LevelMap(const ModLevel&, int64_t revision, const ModFailure& lockedReason);

private:
    std::string Answer(const Json::Map& request);
    std::string LevelResult(const ModFailure&, const std::string& newId = {});
    std::string Change(std::function<ModFailure()>);  // makes a change, unless the level is locked

    IModLevelHost& host_;
    ModWorkspaceSync& sync_;
};

// Runs it on the main thread, and makes an answer of whatever happens.
std::string OnMainThread(std::function<std::string()>);

}  // namespace game
