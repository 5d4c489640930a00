#include "game/modes/editor/game_mode_level_editor.h"

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/codec.h"
#include "game/driving/hud/signs.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/levels/environment/environment_data.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/online/backend/connection.h"
#include "game/screens/scripts/ide_bridge.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/jukebox.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kScene = "level_LevelEditor";

Scene menuScene;

void SetMusic(bool on) {
    if (Jukebox* jukebox = Jukebox::Instance()) jukebox->playMusic = on;
    if (!on) Jukebox::Stop();
}

}  // namespace

Task<Scene> LevelEditorScene::Open() {
    menuScene = Scenes::Active();
    Snagwire::MemoryMark("load: scene Scenes/Levels/level_LevelEditor");
    const Scene scene = co_await Scenes::Load("Scenes/Levels/level_LevelEditor", LoadMode::Add);
    if (!scene.Valid()) throw Error("The scene of the level editor is missing.");
    Scenes::SetActive(scene);
    if (auto* const environment = Find::First<EnvironmentData>(Inactive::Include)) {
        environment->GetObject().SetActive(true);
        environment->SpawnDefaultSceneryIfMissing();  // there must be some ground, whatever the level adds later
    }
    co_return scene;
}

void LevelEditorScene::Deactivate() {
    if (menuScene.Valid() && menuScene.IsLoaded()) Scenes::SetActive(menuScene);
}

Task<> LevelEditorScene::Close() {
    Deactivate();
    if (const Scene scene = Scenes::Find(kScene); scene.Valid()) co_await Scenes::Unload(scene);
    ShowSpriteMenus(true);
    Generator::Levels::ClearAll();
}

void LevelEditorScene::ShowSpriteMenus(bool show) { UICameraOrtho::Instance().GetObject().SetActive(show); }

GameModeLevelEditor::GameModeLevelEditor(LevelPtr publishedLevel, std::optional<Promise<bool>> loadedLevel)
    : GameModeBase("GameModeLevelEditor"),
      publishedLevel_(std::move(publishedLevel)),
      loadedLevel_(std::move(loadedLevel)) {}

Task<> GameModeLevelEditor::Open(GameModeMachine& machine) {
    try {
        co_await OpenEditor();
    } catch (const Cancelled&) {
        machine.SetMode(std::make_shared<GameModeMainMenu>());
    } catch (Error& error) {
        LevelEditorScene::Deactivate();
        const auto known = [](std::string text) { return text.empty() ? "publishedLevel is null" : text; };
        error.Data()["publishedLevel.ObjectId"] = known(publishedLevel_ ? LocalLevels::IdOf(*publishedLevel_) : "");
        error.Data()["publishedLevel.Name"] = known(publishedLevel_ ? publishedLevel_->Name() : "");
        throw;
    }
}

Task<> GameModeLevelEditor::OpenEditor() {
    ParseUtil::InitializeParse().Forget();
    co_await LevelEditorScene::Open();
    LevelEditorScene::ShowSpriteMenus(false);
    const Ref<RuntimeSceneEditor> editor = co_await RuntimeSceneEditor::GetInstanceOrStartNew();
    SetMusic(false);
    SceneEditorSaveDataHelper* const files = SceneEditorSaveDataHelper::Instance();
    if (!editor || !files) throw Cancelled();
    try {
        co_await files->SetupLevel(publishedLevel_, true, CancellationToken());
    } catch (const FormatError& error) {
        Log::Warning(std::string("[LEVELEDITOR] ") + error.what());
        throw Error(Language::GetTranslation({"lvl_damaged", "This level cannot be opened: its file is damaged."}));
    }
    if (loadedLevel_) loadedLevel_->TrySet(true);
    Snagwire::Goal("Open the Level Editor", "The editor opens with a level", "Choose a level in the level editor")
        .Category("Core Gameplay")
        .IsTrue(bool(editor), "no editor runs");
}

void GameModeLevelEditor::Loaded(GameModeMachine& machine) {
    editorClosed_ = RuntimeSceneEditor::onRuntimeEditorClosed.Add([this, &machine] {
        if (Lifecycle::Playing() && !GameModeMachine::loading && machine.mode.get() == this)
            machine.SetMode(std::make_shared<GameModeMainMenu>());
    });
}

Task<> GameModeLevelEditor::Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) {
    editorClosed_.End();
    // Scripts that are being written in the browser stay open when another level is opened.
    if (!std::dynamic_pointer_cast<GameModeLevelEditor>(next)) ScriptIdeBridge::Stop();
    co_await NextFrame();  // the editor may be in the middle of closing itself
    RuntimeSceneEditor::Close();
    co_await LevelEditorScene::Close();
    SetMusic(true);
}

}  // namespace game
