#include "game/levels/objects/tools/editor_only.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"

using namespace engine;
using namespace game;

namespace game {

void EditorOnlyObject::OnAwake() { GetObject().SetActive(false); }

void EditorOnlyRenderer::OnAwake() {
    Apply();
    RuntimeSceneEditor::onRuntimeEditorOpened.Add(this, &EditorOnlyRenderer::Apply);
    RuntimeSceneEditor::onRuntimeEditorClosed.Add(this, &EditorOnlyRenderer::Hide);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &EditorOnlyRenderer::ApplyOnStateChange);
}

void EditorOnlyRenderer::Apply() { Show(RuntimeSceneEditor::IsRunning() && !RuntimeEditorPlayMode::IsPlayModeActive()); }

void EditorOnlyRenderer::Show(bool shown) const {
    if (Renderer* renderer = Get<Renderer>()) renderer->SetEnabled(shown);
}

void EditorOnlyObject::Describe(Type<EditorOnlyObject>& t) { t.Name("EditorOnlyObject").Base<Behaviour>(); }
void EditorOnlyRenderer::Describe(Type<EditorOnlyRenderer>& t) { t.Name("EditorOnlyRenderer").Base<Behaviour>(); }

}  // namespace game
