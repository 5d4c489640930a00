#include "game/modes/editor/play_mode_button_helper.h"

#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/camera_edit_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/editor/unready_modes.h"

using namespace engine;

namespace game {

void PlayModeButtonHelper::OnAwake() {
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &PlayModeButtonHelper::OnPlayStateChanged);
}

void PlayModeButtonHelper::OpenGameModePopup() {
    const std::string unready = UnreadyModes();  // first, since it has the modes check once more whether they can be played
    std::vector<ListSelectionItem> items;
    for (const Ref<GameModeRunnerBase> runner : GameModeRunnerBase::All())
        for (const auto& mode : runner->GetPlayModes()) {
            if (!mode.enabled || runner->Mode().Lacks().HasKey()) continue;
            const std::string name = Language::GetTranslation(mode.displayName);
            // The mode that was driven last comes first, since whoever works on a mode drives it again and again.
            items.insert(name == lastDriven_ ? items.begin() : items.end(), {name, [self = Ref(this), runner, mode, name] {
                                                                                 if (!self || !runner) return;
                                                                                 self->lastDriven_ = name;
                                                                                 self->Play(*runner, mode);
                                                                             }});
        }
    if (items.empty() && unready.empty()) DialogUtil::ShowInfoDialog({"No game modes enabled", "No game modes enabled"});
    else if (items.size() == 1 && unready.empty()) items.front().onSelected();
    else
        DialogUtil::ShowListSelectionDialog(
            {"lvl_test_drive", "Test Drive"},
            unready.empty()
                ? LanguageKey("lvl_choose_mode", "In which game mode?")
                : LanguageKey("lvl_choose_ready_mode", "Not ready yet:\n{0}\nIn which other mode?").With(unready),
            std::move(items));
}

void PlayModeButtonHelper::Play(GameModeRunnerBase& runner, const GameModeRunnerBase::PlayMode& mode) {
    if (RuntimeEditorPlayMode::IsPlayModeActive()) return;
    Selection::ClearSelection();
    // saved first, since nothing is saved during the drive
    if (auto* files = SceneEditorSaveDataHelper::Instance()) files->LocalAutosave();
    cameraEditToken_ = RuntimeEditorCameraEditMode::EnterCameraEditMode();
    currentMode_ = &runner;
    ended_ = runner.onEndGamemode.Add([](GameModeRunnerBase::CloseMode) { RuntimeEditorPlayMode::ExitPlayMode(); });
    restarted_ = runner.onRestartGamemode.Add(&RuntimeEditorPlayMode::RestartPlayMode);
    RuntimeEditorPlayMode::EnterPlayMode();
    LevelEditorScene::ShowSpriteMenus(true);
    try {
        runner.Initialize(nullptr, mode.parameters);
    } catch (...) {
        RuntimeEditorPlayMode::ExitPlayMode();  // else the player would have neither a truck nor the editor
        throw;
    }
}

void PlayModeButtonHelper::OnPlayStateChanged(bool playing) {
    if (playing || !currentMode_) return;
    std::exchange(currentMode_, nullptr)->Stop();
    ended_.End();
    restarted_.End();
    LevelEditorScene::ShowSpriteMenus(false);
    cameraEditToken_.Dispose();
}

void PlayModeButtonHelper::Describe(Type<PlayModeButtonHelper>& t) {
    t.Name("KRB.RuntimeEditor.PlayModeButtonHelper").Base<Behaviour>();
}

}  // namespace game
