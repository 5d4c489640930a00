#include "game/editor/runtime_scene_editor.h"

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/editor/undo/undo_manager.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/scene/system_component.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

static Ref<RuntimeSceneEditor> _instance;
static const StartupHook hook{Startup::Earliest, [] {
                                  // The pause menu's button goes back to the editor, unless players build together: then it
                                  // leaves the session.
                                  UIPause::fromEditor = [] {
                                      return RuntimeSceneEditor::IsRunning() && !BuildSceneScopes::isBuilding;
                                  };
                              }};

RuntimeSceneEditor* RuntimeSceneEditor::Instance() { return _instance.Get(); }

Task<Ref<RuntimeSceneEditor>> RuntimeSceneEditor::GetInstanceOrStartNew() {
    if (_instance) co_return _instance;
    co_return co_await CreateNewInstance();
}

Task<Ref<RuntimeSceneEditor>> RuntimeSceneEditor::CreateNewInstance() {
    return AssetsAPI::InstantiateAsync<RuntimeSceneEditor>("RuntimeSceneEditor");
}

void RuntimeSceneEditor::OnAwake() {
    if (_instance) {
        Log::Error(
            "A RuntimeSceneEditor object was instantiated but another instance already exists. The new instance will be "
            "destroyed immediately.",
            this);
        return DestroyNow(this);
    }
    _instance = this;
    onRuntimeEditorOpened.Raise();
}

void RuntimeSceneEditor::Close() {
    RuntimeSceneEditor* const editor = Instance();
    if (!editor) return;
    Selection::ClearSelection();
    UndoManager::ClearBuffers();
    editor->onClosing_.Raise(*editor);
    editor->onClosing_.RemoveAll();
    onRuntimeEditorClosed.Raise();
    _instance = nullptr;
    Destroy(&editor->GetObject());
}

SceneEditorCameras* RuntimeSceneEditor::Camera() const { return camera_.Get(); }

void RuntimeSceneEditor::HideMenus() { _instance->onHideMenus.Raise(); }
void RuntimeSceneEditor::ShowMenus() { _instance->onShowMenus.Raise(); }

void RuntimeSceneEditor::AddClosedCallback(std::function<void(RuntimeSceneEditor&)> callback) {
    if (callback) onClosing_.Add(std::move(callback)).Forget();
}

void RuntimeSceneEditor::Describe(Type<RuntimeSceneEditor>& t) {
    t.Name("VYRGames.RuntimeEditor.RuntimeSceneEditor").Base<Behaviour>();
    t.Field("_camera", &RuntimeSceneEditor::camera_);
    t.Field("m_onHideMenus", &RuntimeSceneEditor::onHideMenus);
    t.Field("m_onShowMenus", &RuntimeSceneEditor::onShowMenus);
}

bool RuntimeEditorUtils::IsEssentialComponent(const Component* component) {
    return dynamic_cast<const Transform*>(component) || dynamic_cast<const MeshFilter*>(component) ||
           dynamic_cast<const Collider*>(component) || dynamic_cast<const Renderer*>(component) ||
           dynamic_cast<const ISystemComponent*>(component);
}

}  // namespace game
