#pragma once

#include "game/scripting/ide/commands.h"
#include "game/scripting/ide/mods/level_host.h"
#include "game/scripting/ide/mods/sync.h"

namespace game {

// Starts and steers tests of the level for the editor's page, and tells it what the game does.
class ModIdeCommands {
public:
    ModIdeCommands(IModTestHost&, ModWorkspaceSync&);

    static std::vector<IdeCommand> Commands();

    // Nothing: this is no test command. Call it on a worker thread
    std::optional<std::string> Handle(const std::string& requestJson);

    // Main thread. Each tells the page at once.
    void ReportRunState();
    void ReportApplied(std::string_view file, const ModFailure&);  // tells the page how a save during a test has worked out
    void ReportDevice(std::string_view json);                      // call this when the screen has changed
    void ReportLevelChanged();

    std::string StateJson() const;                              // can be called on any thread
    std::function<void(const std::string& json)> stateChanged;  // called on the main thread

private:
    void Publish();

    IModTestHost& host_;
    ModWorkspaceSync& sync_;
    Json applied_, device_;
    int64_t sequence_ = 0, levelRevision_ = 0;
    mutable std::mutex lock_;
    std::string stateJson_;
};

}  // namespace game
