#pragma once

#include "game/editor/inspector/presets/preset_options.h"
#include "game/scripting/ide/mods/level_host.h"

namespace game {

class ScriptedModeData;

// Commands of the script editor for the level editor: they concern the scripts of the open level and its test drive. If no
// level is open, they answer that.
class KrbScriptCommands final : public IScriptedLevel {
public:
    std::optional<std::string> CreateEntry(const std::string& kind, const std::string& name,
                                           const std::string& templateId) override;
    bool RenameEntry(const std::string& id, const std::string& name) override;
    bool DeleteEntry(const std::string& id) override;

    ModLevel Level() override;
    int64_t Revision() override;
    ModFailure LockedReason() override;
    ModFailure SetEnabled(const std::string& id, bool enabled) override;
    ModFailure SetSetting(const std::string& id, const std::string& field, const std::string& value) override;
    ModFailure Move(const std::string& id, int index) override;
    ModFailure MakeDefault(const std::string& id) override;
    Added Add(const std::string& source, const std::string& item, const std::string& kind, const std::string& name) override;
    ModFailure Update(const std::string& id) override;

    bool IsTesting() const override;
    ModFailure StartTest(const std::string& id) override;
    std::string EntryName(const std::string& id) const override;
    bool Stop() override;
    bool Restart() override;
    bool Pause() override;
    bool Resume() override;
    bool Arrange() override;
    ModRunState RunState() const override;
    std::string TestedEntryId() const override { return IsTesting() ? started_ : ""; }

    const IModEntry* Entry(const std::string& id) const override;
    bool SetValue(const std::string& id, const std::string& field, const std::string& value) override;
    std::vector<ModPropertyChoice> Choices(ScriptPropertyKind) override;
    void BeginPick(std::function<void(std::string reference)> picked) override;
    void CancelPick() override;
    bool Select(const std::string& reference) override;

    std::optional<std::string> TryGet(const std::string& id) const override;
    void Set(const std::string& id, std::string source) override;
    std::optional<std::string> PathOf(const std::string& id) const override;
    TextMap FilesOf(const std::string& id) const override;
    void SetFile(const std::string& id, const std::string& name, std::optional<std::string> content) override;

    bool IsOpen() const override;
    std::vector<std::string> EntryIds() const override;
    std::string Signature() const override;
    std::optional<std::string> AddDraft(std::string_view kind, std::string source, std::string name, TextMap files) override;

private:
    std::string started_;  // the entry whose test was asked for here
    mutable bool tested_ = false;
    std::string signature_;
    int64_t revision_ = 0;
};

}  // namespace game
