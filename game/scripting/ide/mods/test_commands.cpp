#include "game/scripting/ide/mods/test_commands.h"

#include "game/scripting/ide/mods/entries.h"

namespace game {

ModIdeCommands::ModIdeCommands(IModTestHost& host, ModWorkspaceSync& sync) : host_(host), sync_(sync) { Publish(); }

std::vector<IdeCommand> ModIdeCommands::Commands() {
    return {
        {"test-mode", "▶ Test Mode",
         "Play the game mode or mod whose file is open in the game. Saving while testing restarts it with your changes."},
        {"stop", "■ Stop", "End the test and return to the editor."},
        {"restart", "↻ Restart Mode", "Restart the game mode from the beginning."},
        {"pause", "❚❚ Pause", "Pause the test."},
        {"resume", "▶ Resume", "Carry on with the paused test."},
        {"arrange-ui", "✥ Arrange UI", "Pause the test and move or resize the mod's UI by hand in the game."}};
}

std::string ModIdeCommands::StateJson() const {
    const std::scoped_lock hold(lock_);
    return stateJson_;
}

void ModIdeCommands::Publish() {
    constexpr const char* kNames[]{"editor", "starting", "playing", "paused", "results", "stopped"};
    const std::string id = host_.TestedEntryId();
    const bool any = !id.empty();
    std::string json = Json(Json::Map{{"seq", ++sequence_},
                                      {"state", kNames[int(host_.RunState())]},
                                      {"entryId", any ? Json(id) : Json()},
                                      {"entry", any ? Json(host_.EntryName(id)) : Json()},
                                      {"file", any ? Json(sync_.BoundPath(id)) : Json()},
                                      {"applied", applied_},
                                      {"device", device_},
                                      {"level", levelRevision_}})
                           .Serialize();
    {
        const std::scoped_lock hold(lock_);
        stateJson_ = json;
    }
    if (stateChanged) stateChanged(json);
}

void ModIdeCommands::ReportRunState() { Publish(); }

void ModIdeCommands::ReportApplied(std::string_view file, const ModFailure& failure) {
    applied_ = Json::Map{{"file", file}, {"ok", !failure}, {"message", failure}, {"seq", sequence_ + 1}};
    Publish();
}

void ModIdeCommands::ReportDevice(std::string_view json) {
    device_ = Json::Parse(json);
    Publish();
}

void ModIdeCommands::ReportLevelChanged() {
    levelRevision_++;
    Publish();
}

std::optional<std::string> ModIdeCommands::Handle(const std::string& requestJson) {
    Json::Map request;
    try {
        request = Json::ParseObject(requestJson);
    } catch (const engine::FormatError& error) {
        return IdeCommandResult::Error(error.what());
    }
    struct Simple {
        std::string_view id;
        bool (IModTestHost::*act)();
        const char *done, *nothing;
    };
    static constexpr Simple kSimple[]{
        {"stop", &IModTestHost::Stop, "Stopped.", "Not testing."},
        {"restart", &IModTestHost::Restart, "Restarted.", "Not testing."},
        {"pause", &IModTestHost::Pause, "Paused.", "Not playing."},
        {"resume", &IModTestHost::Resume, "Resumed.", "Not paused."},
        {"arrange-ui", &IModTestHost::Arrange, "Arrange it in the game.", "Start testing the level first."}};
    const std::string id = request.GetString("id");
    for (const Simple& each : kSimple)
        if (each.id == id)
            return OnMainThread(
                [this, &each] { return IdeCommandResult::Status((host_.*each.act)() ? each.done : each.nothing); });
    if (id != "test-mode") return std::nullopt;
    return OnMainThread([this, file = request.GetString("file")] {
        if (host_.IsTesting())
            return IdeCommandResult::Status("Already testing. Save to restart the mode with your changes.");
        const std::string entry = sync_.EntryIdForFile(file);
        if (entry.empty()) return IdeCommandResult::Error("Open a game mode or mod file to test it.");
        sync_.Sync();
        if (const ModFailure failure = host_.StartTest(entry)) return IdeCommandResult::Error(*failure);
        return IdeCommandResult::Status("Testing " + host_.EntryName(entry) + ".");
    });
}

}  // namespace game
