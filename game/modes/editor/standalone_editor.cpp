#include "game/modes/editor/standalone_editor.h"

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/store/database.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void StandaloneRuntimeSceneEditor::OnStart() {
    if (GameModeMachine::Instance()) return Destroy(&GetObject());
    StartRoutine(Begin());
}

Task<> StandaloneRuntimeSceneEditor::Begin() {
    co_await Database::OpenAsync();
    co_await LevelEditorScene::Open();
    // The camera that showed the level while it was loading
    if (Camera* opening = Camera::Main()) Destroy(&opening->GetObject());
    co_await RuntimeSceneEditor::GetInstanceOrStartNew();
    co_await SceneEditorSaveDataHelper::Instance()->SetupLevel(nullptr, true);
}

void StandaloneRuntimeSceneEditor::Describe(Type<StandaloneRuntimeSceneEditor>& t) {
    t.Name("VYRGames.RuntimeEditor.StandaloneRuntimeSceneEditor").Base<Behaviour>();
}

}  // namespace game
