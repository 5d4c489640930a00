#pragma once

#include <functional>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace game {
class SceneEditorCameras;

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

    SceneEditorCameras* Camera() const;
    void AddClosedCallback(std::function<void(RuntimeSceneEditor&)>);

    static inline constinit engine::Event<> onRuntimeEditorOpened, onRuntimeEditorClosed;
    engine::WiredEvent<> onHideMenus, onShowMenus;

    void OnAwake() override;

    static void Describe(engine::Type<RuntimeSceneEditor>&);

private:
    engine::Ref<SceneEditorCameras> camera_;
    engine::Event<RuntimeSceneEditor&> onClosing_;
};

namespace RuntimeEditorUtils {

// Whether an object needs this component to be visible and selectable. While a prop is dragged into the level, all others
// are disabled.
bool IsEssentialComponent(const engine::Component*);

}  // namespace RuntimeEditorUtils
}  // namespace game
