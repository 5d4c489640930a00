#include "game/editor/runtime_scene_editor.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/editor/level_lists.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void SceneEditorSaveDataHelper::OnSaveButtonPressed() {
    if (saveOverride) saveOverride();
    else if (canWrite && !exitOverride) SaveToDatabase();  // in a world with others, everything is saved automatically
}

void SceneEditorSaveDataHelper::OnExitButtonPressed() {
    if (!RuntimeSceneEditor::IsRunning()) return;
    if (exitOverride) return exitOverride();
    if (dirty_ && canWrite)
        return AskBeforeLeaving({"parse_options_exit_title", "Exit Level Editor"}, &RuntimeSceneEditor::Close);
    DialogUtil::ShowConfirmationDialog({"leveleditor_exit_sure", "Are you sure you want to exit?"},
                                       &RuntimeSceneEditor::Close, {"Yes", "Yes"}, {"No", "No"});
}

void SceneEditorSaveDataHelper::PromptOpenNewLevel() {
    AskBeforeLeaving({"parse_options_open_title", "Open New Level"}, &LevelLists::ChooseTemplate);
}
void SceneEditorSaveDataHelper::PromptOpenLevel() {
    AskBeforeLeaving({"parse_options_open_title", "Open New Level"}, &LevelLists::ChooseLevelToEdit);
}

void SceneEditorSaveDataHelper::AskBeforeLeaving(LanguageKey title, void (*leave)()) {
    if (!dirty_ || !canWrite) return leave();
    const auto saveFirst = [self = Ref(this), leave] {
        if (self) self->SaveToDatabase([leave](bool saved) { saved ? leave() : void(); });
    };
    DialogUtil::ShowTwoChoiceAndCancelDialog(std::move(title),
                                             {"runtimeeditor_unsaved_changes", "Any unsaved changes will be lost"},
                                             {"parse_options_save_and_exit", "Save and Exit"}, saveFirst,
                                             {"parse_options_no_save_exit", "Exit without Saving"}, leave);
}

void SceneEditorSaveDataHelper::LoadLevel(LevelPtr level) {
    Selection::ClearSelection();
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeLevelEditor>(std::move(level)));
}

}  // namespace game
