#pragma once

#include <functional>
#include <string>

#include "engine/scene/behaviour.h"
#include "game/framework/localization/language_key.h"
#include "game/levels/files/local_levels.h"
#include "game/modes/editor/saving/level_autosave.h"

namespace game {

// Knows which level is being edited: loads it, keeps an autosave of what is not saved yet, saves it, and asks before edits are
// lost. It stands in the editor's scene.
// Source files: level_setup.cpp (from a record to a scene), level_saving.cpp (back), level_prompts.cpp (the buttons),
// level_publishing.cpp (to the level store).
class SceneEditorSaveDataHelper final : public engine::Behaviour {
public:
    using SavedCallback = std::function<void(bool saved)>;
    static constexpr double kAutosaveSeconds = 300;

    bool canWrite = true;
    // If set, these replace what the buttons for saving and leaving do.
    static inline std::function<void()> saveOverride, exitOverride;
    engine::Event<> onSaved;

    static SceneEditorSaveDataHelper* Instance();  // nullptr: the editor's scene is not open

    // ---- Loading

    // A level of the player, a template that a new one begins as, or null for the bare scene. Offers an autosave that was
    // neither saved nor turned down. Gives the draft. Throws when the level's file is damaged.
    engine::Task<LevelPtr> SetupLevel(LevelPtr, bool canEdit, engine::Cancel = {});
    engine::Task<> LoadLevelModifications(engine::Bytes, engine::Cancel = {});  // replaces everything that was placed so far
    // Adds these objects to the scene, and removes none
    engine::Task<> AddModificationsToScene(engine::Bytes, engine::Ref<engine::Transform> root = {});
    const LevelPtr& DraftLevel() const { return draftLevel_; }
    LanguageKey Title() const;

    // ---- Saving

    bool IsDirty() const { return dirty_; }
    void SetDirty() { dirty_ = true; }  // call it after edits that the undo manager doesn't see
    void LocalAutosave();
    void AutosaveSoon();  // what the player calls saved, such as a script in the browser, must outlast a crash
    void SaveToDatabase(SavedCallback onClose = {});  // asks for a name the first time, and before it makes a copy
    static void DescribeModesIn(PublishedLevel&);     // writes into the level which modes and scripts the scene offers

    // ---- Buttons

    void OnSaveButtonPressed();
    void OnPublishButtonPressed();  // signs in, and opens the menu that saves to the level store
    void OnExitButtonPressed();
    void PromptOpenNewLevel();
    void PromptOpenLevel();
    static void LoadLevel(LevelPtr);  // switches to the editor, with this level

    void OnAwake() override;
    void OnStart() override;
    void OnApplicationQuit() override;

    static void Describe(engine::Type<SceneEditorSaveDataHelper>&);

private:
    engine::Task<bool> TryRecover(engine::Bytes, engine::Cancel);
    engine::Task<bool> LoadFromSource(LevelPtr, engine::Cancel);

    void OnLevelSceneModified();
    void OnPlayStateChanged(bool playing);
    bool MayAutosave() const;
    SceneEditData LevelNow() const;  // as the player has built it, also during a test drive
    engine::Task<> AutosaveRegularly();
    bool RefuseToSave() const;  // true: it can't be saved now, and the player was told why
    void TellWhatIsNotReady();
    engine::Task<> SaveAs(std::string name, SavedCallback onClose);
    engine::Task<bool> Save(std::string name);  // on this machine
    void AskBeforeLeaving(LanguageKey title, void (*leave)());

    engine::Task<> OpenSaveMenu();
    engine::Task<> SaveBeforeUpload(LevelPtr record);
    void OnSavedToStore(LevelPtr record);
    engine::Task<> Revert(LevelPtr record, std::string revisionId);

    LevelPtr draftLevel_;
    bool isSetUp_ = false;  // until then, nothing may take the place of the autosaves that the player is asked about
    std::string templateName_;
    // Who made the level, if that was another player. Empty once it has been saved, since that makes a copy.
    std::string otherMaker_;
    std::string toldFaults_;  // the problems that the player was told last, see UnreadyModes
    LevelAutosave autosave_{draftLevel_};
    double autosaveAt_ = 0;  // real seconds
    bool dirty_ = false, isLoading_ = false;
    bool loadFailed_ = false;  // the scene holds a part of a level, which must not take the place of the whole
    engine::Task<> publishing_;
    std::optional<SceneEditData> beforeDrive_;  // the level as it was when the test drive began
};

}  // namespace game
