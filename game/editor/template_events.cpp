#include "game/editor/template_events.h"

#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

void PlayModeEvents::OnAwake() { RuntimeEditorPlayMode::OnStateChanged.Add(this, &PlayModeEvents::Relay); }

void PlayModeEvents::Relay(bool playing) {
    onStateChanged.Raise(playing);
    (playing ? onPlayStart : onPlayEnd).Raise();
}

void PlayModeEvents::Describe(Type<PlayModeEvents>& t) {
    t.Name("VYRGames.RuntimeEditor.PlayModeEvents").Base<Behaviour>();
    t.Field("m_onStateChanged", &PlayModeEvents::onStateChanged);
    t.Field("m_onPlayStart", &PlayModeEvents::onPlayStart);
    t.Field("m_onPlayEnd", &PlayModeEvents::onPlayEnd);
}

void SelectionEvents::OnAwake() {
    first_ = Selection::FirstSelected();
    initialSelectionEvents.Raise();
    preSelectionEvents.Raise(true);
    Selection::OnSelectionEmptiedOrPopulated.Add(this, &SelectionEvents::OnHasSelection);
    Selection::OnSelectionChanged.Add(this, &SelectionEvents::OnSelectionChanged);
    preSelectionEvents.Raise(false);
}

void SelectionEvents::OnSelectionChanged() {
    const Ref<SceneObject> first = Selection::FirstSelected();
    if (std::exchange(first_, first) != first) onSelectedObjectChanged.Raise();
    onSelectionChanged.Raise();
}

void SelectionEvents::Describe(Type<SelectionEvents>& t) {
    t.Name("VYRFramework.RuntimeEditor.SelectionEvents").Base<Behaviour>();
    t.Field("m_onHasSelectionChange", &SelectionEvents::onHasSelectionChange);
    t.Field("m_onSelectedObjectChanged", &SelectionEvents::onSelectedObjectChanged);
    t.Field("m_onSelectionChanged", &SelectionEvents::onSelectionChanged);
    t.Field("m_initialSelectionEvents", &SelectionEvents::initialSelectionEvents);
    t.Field("m_preSelectionEvents", &SelectionEvents::preSelectionEvents);
}

void UndoInvokeHelper::Describe(Type<UndoInvokeHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.Undo.UndoInvokeHelper").Base<Behaviour>();
    t.Method("Undo", [](UndoInvokeHelper&) { UndoManager::Undo(); });
    t.Method("Redo", [](UndoInvokeHelper&) { UndoManager::Redo(); });
}

}  // namespace game
