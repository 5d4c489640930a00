#pragma once

#include "engine/scene/behaviour.h"
#include "game/scripting/assistant/assistant.h"
#include "game/scripting/ide/designer.h"
#include "game/scripting/ide/hosted/hosted_ide.h"
#include "game/scripting/ide/mods/drafts.h"
#include "game/scripting/ide/mods/entries.h"
#include "game/scripting/ide/mods/properties.h"
#include "game/scripting/ide/mods/test_commands.h"
#include "game/scripting/ide/profile.h"

namespace game {

// The script editor of the running game: it ties the page to the level that is open. There is one at most, from Start to Stop.
// GRAVELMAW_EDITOR names the service that shows the page. Without it, and without one on this machine, or with "local", the
// game shows the page itself, to this machine alone.
// The assistant comes with it, for the page and for the game.
class ScriptIdeBridge final : public engine::Behaviour {
public:
    // Set by the code that knows about levels.
    static inline std::function<std::unique_ptr<IScriptedLevel>()> makeLevel;
    static inline std::function<std::shared_ptr<IAiLevelLookups>()> makeLevelLookups;  // used by the assistant

    static void Start();  // does nothing if it is running
    static void Stop();
    static bool Running() { return Instance() != nullptr; }
    static ScriptIdeBridge* Instance() { return instance_.Get(); }  // null: the bridge is switched off

    static std::string HostedError();  // a text for the player; empty: there is no error
    // Keeps a script that is removed from the level as a draft; does nothing while the editor is off
    static void KeepAsDraft(const IModEntry&);
    static std::optional<std::string> AddDraft(std::string_view path, std::string name);

    // What the game itself asks of the assistant, which starts with the editor. Failures are answers, too.
    static engine::Task<AiResult> RequestAi(AiRequest, AiAssistant::Progress = {}, engine::Cancel = {});

    HostedIde& Ide() { return ide_; }
    // Objects of the level that a setting can refer to
    std::vector<ModPropertyChoice> Objects() { return level_->Choices(ScriptPropertyKind::Object); }
    // Returns the entry's path for the page
    std::optional<std::string> BindEntry(const std::string& id) { return sync_->BindEntry(id); }

    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ScriptIdeBridge>&);

    ScriptIdeBridge();

private:
    static inline engine::Ref<ScriptIdeBridge> instance_;

    HostedIde ide_;
    std::unique_ptr<IScriptedLevel> level_;
    UiDesignerHost designer_{ide_};
    std::optional<ModWorkspaceSync> sync_;
    std::shared_ptr<ModDrafts> drafts_;
    std::optional<ModIdeCommands> commands_;
    std::optional<ModIdeEntries> entries_;
    std::shared_ptr<AiAssistant> assistant_;
    std::shared_ptr<struct AssistantFiles> assistantFiles_;
    engine::Subscription applied_;
    std::pair<ModRunState, std::string> reported_{};
    int64_t revision_ = 0;
};

}  // namespace game
