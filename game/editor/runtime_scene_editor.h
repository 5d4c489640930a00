#pragma once

#include <functional>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/names.h"

namespace KRB::RuntimeEditor {
class SceneEditorCameras;
}

namespace VYRGames::RuntimeEditor {

// On the root of the template "RuntimeSceneEditor", which holds all of the editor's cameras, tools and menus. At most one
// runs at a time.
class RuntimeSceneEditor final : public engine::Behaviour {
public:
    static RuntimeSceneEditor* Instance();  // nullptr: none runs
    static bool IsRunning() { return Instance(); }
    static engine::Task<engine::Ref<RuntimeSceneEditor>> GetInstanceOrStartNew();
    static engine::Task<engine::Ref<RuntimeSceneEditor>> CreateNewInstance();
    static void Close();  // also ends the selection and the history

    static void HideMenus();
    static void ShowMenus();

    KRB::RuntimeEditor::SceneEditorCameras* Camera() const;
    void AddClosedCallback(std::function<void(RuntimeSceneEditor&)>);

    static inline constinit engine::Event<> OnRuntimeEditorOpened, OnRuntimeEditorClosed;
    engine::WiredEvent<> m_onHideMenus, m_onShowMenus;

    void OnAwake() override;

    static void Describe(engine::Type<RuntimeSceneEditor>&);

private:
    engine::Ref<KRB::RuntimeEditor::SceneEditorCameras> _camera;
    engine::Event<RuntimeSceneEditor&> m_onClosing;
};

namespace RuntimeEditorUtils {

// What an object needs to be seen and hit. A prop that is being dragged into the level has all else disabled.
bool IsEssentialComponent(const engine::Component*);

}  // namespace RuntimeEditorUtils
}  // namespace VYRGames::RuntimeEditor
