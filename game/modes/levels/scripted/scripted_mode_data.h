#pragma once

#include "game/editor/saving/save_blocker.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/modes/levels/scripted/entry_list.h"
#include "game/run/scripts/level_references.h"

namespace game {

class CommunityGameMode;
class PublishedLevel;

// The scripts that a level carries: modes, of which one plays, and mods, which add rules to whatever mode plays. What is
// saved are two texts; after a load or an undo the entries are made anew from them, so keep ids and not entries.
// Source files: scripted_mode_data.cpp, scripted_mode_panel.cpp, scripted_mode_community.cpp,
// scripted_mode_tools.cpp.
class ScriptedModeData final : public GameModeData {
public:
    using Id = std::string;
    using TextMap = game::TextMap;
    static constexpr std::string_view Tag = "SCRIPTED", ModeKind = "mode", ModKind = "mod";
    static constexpr int DefaultAiTrucks = 3, MaxAiTrucks = 3;

    Ref<engine::Transform> spawn;

    const ScriptEntries& Modes() const { return Parsed().modes; }
    const ScriptEntries& Mods() const { return Parsed().mods; }
    ScriptEntryPtr Find(const Id&) const;
    ScriptEntryPtr ShownEntry() const;  // the mode whose settings are shown
    bool IsMod(const ScriptEntryPtr&) const;
    ScriptEntryPtr ModeToPlay(const std::optional<Id>& = {}) const;  // never returns a mode that has a problem
    std::vector<const IModEntry*> ModsFor(std::string_view gamemodeTag, const std::optional<Id>& customModeId = {}) const;
    std::vector<const IModEntry*> Entries() const;       // all modes, then all mods
    bool IsDamaged() const { return Parsed().damaged; }  // a text can't be read. Nothing is changed until it is discarded

    // Each is an undo step. Unknown ids do nothing.
    Id AddEntry(bool mod, ScriptEntry);  // gives the entry a new id, and returns it
    std::optional<Id> CreateEntry(std::string_view kind, std::string name, std::string_view templateId, bool enabled = true);
    bool RemoveEntry(const Id&);
    void PickMode(const Id&);  // makes this the mode that is played
    bool SetProperty(const Id&, const std::string& field, const std::string& value);
    void RebuildPanel();  // call it after changes that were made elsewhere than in the panel's rows
    bool RenameEntry(const Id&, std::string name);
    bool SetSource(const Id&, std::string source);
    // Writes the file; no `content` removes it.
    bool SetFile(const Id&, const std::string& name, std::optional<std::string> content);
    bool ReplaceEntry(const Id&, std::string source, TextMap files, TextMap values);
    void DiscardDamaged();
    // writes into the level the scripts' names, their texts, and the community's records that they came from
    void DescribeIn(PublishedLevel&) const;
    // Adds a copy of another player's script. If `enabled`, it runs at once, and a mode becomes the one that is played.
    // Without a name, it keeps its own.
    Id ApplyCommunity(const CommunityGameMode&, bool enabled = true, const std::string& name = "");

    // Functions for the script editor. They return why they refuse, or nothing.
    using Refusal = std::optional<std::string>;
    ModLevel LevelSetup(const std::vector<std::string>& running) const;
    Refusal SetEnabled(const Id&, bool enabled);
    Refusal SetLevelSetting(const Id&, const std::string& field, const std::string& value);
    Refusal MoveEntry(const Id&, int index);
    Refusal MakeDefault(const Id&);
    Refusal ApplyUpdate(const Id&, const CommunityGameMode&);

    static std::string StatusText(const ScriptEntry&);
    void Validate();                                  // an enabled entry with a problem is told to whoever saves the level
    std::optional<std::string> StartTest(const Id&);  // returns why the test can't start, or nothing

    std::string DataGuid() const override { return "scene_scripted_data"; }
    std::string GamemodeTag() const override { return std::string(Tag); }
    LanguageKey ShownName() const override;
    std::string GlobalSettingsTag() const override { return "MODS"; }
    int PlayerCount() const override;
    bool IsEnabledByShowing() const override { return false; }
    bool HasScripts() const override { return !Entries().empty(); }
    void CreateSettingsUI(engine::SceneObject& parent) override;  // rows for the settings of the mode
    void CreateControlsUI(engine::SceneObject& parent) override;  // rows for the mods
    // Calls the function with the object that the player selects next, or with null if they cancel. A later call cancels an
    // earlier one.
    void PickObject(std::function<void(engine::SceneObject*)> picked);
    void CancelPick();
    bool IsPicking() const { return bool(onPicked_); }

    void OnDataLoaded() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnAwake() override;
    void OnUpdate() override;

    static void Describe(engine::Type<ScriptedModeData>&);

private:
    using Setting = ScriptPropertyInfo;
    struct Lists {
        ScriptEntries modes, mods;
        std::string modesText, modsText;  // the texts from which the scripts were read
        bool damaged = false;
    };

    Lists& Parsed() const;
    ScriptEntries All() const;                        // modes first
    void Change(const std::function<void(Lists&)>&);  // for rows, which make their undo steps themselves
    void Record(const std::function<void(Lists&)>&);
    void MigrateOlderForm();

    // scripted_mode_panel.cpp
    ScriptEntryPtr Selected() const;
    std::optional<Setting> SelectedProperty() const;
    std::string SelectedValue() const;
    void SetSelectedValue(const std::string&);
    std::string OtherSettings() const;  // lists the other settings with their values, since only one can be edited at a time
    std::string ShownObjects() const;   // objects that the selected setting refers to
    void PickInLevel();
    std::vector<std::pair<std::string, std::string>> ScopeChoices() const;  // value and label
    std::string PanelSignature() const;
    bool CreateNotice(engine::SceneObject& parent);  // true: a notice takes the place of all rows
    void CreateEntryEditor(const ScriptEntryPtr&, engine::SceneObject& parent);
    void CreateModEditor(const ScriptEntryPtr&, engine::SceneObject& parent);
    void CreateAdvanced(engine::SceneObject& parent);
    void CreateMendRows(const ScriptEntry&, engine::SceneObject& parent);  // rows that help to fill in what the script lacks
    void ForgetDeleted();
    void CreateUpdateButton(const ScriptEntry&, engine::SceneObject& parent);
    void CreatePropertyEditors(const ScriptEntry&, engine::SceneObject& parent);
    std::optional<std::string> NotUsedIn(const ScriptEntry& mod) const;  // the modes that play, if it runs in none of them
    std::string ModStatus(const ScriptEntry&) const;
    void SelectMod(const Id&);  // shows or hides the mod's rows
    void SwitchMod(const Id&);  // switches the mod on or off
    void MoveMod(int by);
    void TestMode();
    void RemoveSelected();
    static void DescribePanel(engine::Type<ScriptedModeData>&);

    // scripted_mode_community.cpp
    int UpdateAvailable(const ScriptEntry&) const;  // the newer version; 0: there is none
    static int VersionOf(const ScriptEntry&);       // the version of the community's script that the entry was copied from
    std::optional<bool> IsPublic(const ScriptEntry&) const;  // none: unknown, or the script isn't the player's
    void ToggleModMore();
    void ToggleModVisibility();
    engine::Task<> FetchVisibility(std::string objectId);
    engine::Task<> SetVisibility(std::string objectId, bool isPublic);
    void RefreshLatestVersions();
    engine::Task<> CheckLatestVersions(std::vector<std::string> ids);
    void PullUpdate();
    engine::Task<> PullUpdate(Id);
    void UploadSelected();

    std::string modes_, mods_;
    std::string source_, legacyValues_, modeRef_, modeName_;  // read from older levels, which had one script at most
    int aiTrucks_ = DefaultAiTrucks;
    mutable Lists lists_;

    Id modeId_, modId_;  // the entries whose rows are shown
    bool modMore_ = false, editingMod_ = false, advanced_ = false;
    Ref<engine::SceneObject> modsRoot_;
    int selectedProperty_ = 0;
    std::string picking_;  // the field that waits for an object
    std::function<void(engine::SceneObject*)> onPicked_;
    engine::Subscription selection_;
    Ref<PropCatalogPresetOptions> props_;
    bool naming_ = false;
    std::optional<std::string> builtSignature_;
    double nextValidate_ = 0;
    std::map<std::string, int> latestVersions_;  // latest versions of scripts that came from the community
    std::map<std::string, bool> visibility_;     // for scripts that the player has published: whether others can see them
    double nextVersionCheck_ = 0;
};

class InvalidModeBlocker final : public SaveBlocker {
public:
    void Set(std::optional<std::string> message);  // none: removes the message
    std::string ErrorMessage() const override { return message_; }

    static void Describe(engine::Type<InvalidModeBlocker>&);

private:
    std::string message_;
};

}  // namespace game
