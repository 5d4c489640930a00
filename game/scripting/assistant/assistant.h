#pragma once

#include "engine/core/threads.h"
#include "game/scripting/assistant/kit.h"
#include "game/scripting/ide/hosted/session.h"

namespace game {

// Writes scripts with the help of a language model: a request goes in, and files, values, questions or an explanation come
// out. It changes nothing itself. Several requests may run at once, each on a thread of its own.
//     AiAssistant assistant({.models = client, .profile = KrbScriptingProfile::Create(), .files = workspaceFiles});
//     const AiResult made = co_await assistant.RunAsync({.op = "create", .kind = "mode", .prompt = "Football with trucks"});
//     if (!made.ok) Show(made.message);
class AiAssistant final : public IIdeAssistant {
public:
    struct Setup {
        std::shared_ptr<IAiModelClient> models;
        const ScriptingProfile& profile;
        AiSettings settings{};
        std::function<TextMap()> files{};          // files of the workspace, by path. Any thread calls it
        std::shared_ptr<IAiLevelLookups> level{};  // null: the assistant can't see the level
    };
    using Progress = std::function<void(const AiProgress&)>;

    explicit AiAssistant(Setup);

    // For calls from the game, on the main thread, where progress is reported, too. Files that are not finished are a
    // failure.
    engine::Task<AiResult> RunAsync(AiRequest, Progress = {}, engine::Cancel = {}) const;

    // Answers a request of the editor's page, which gets all files that were written. Blocks its thread.
    Json::Map Handle(const Json::Map& request, const IIdeAssistant::Progress&, const engine::Cancel&) override;

    static std::string PlayerText(std::string_view errorCode);

private:
    std::shared_ptr<const AiKit> kit_;  // shared, since a run may outlive the assistant
};

}  // namespace game
