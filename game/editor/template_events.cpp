#include "game/editor/template_events.h"

#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

void SelectionEvents::OnAwake() {
    first_ = Selection::FirstSelected();
    initialSelectionEvents.Raise();
    Selection::OnSelectionEmptiedOrPopulated.Add(this, &SelectionEvents::OnHasSelection);
    Selection::OnSelectionChanged.Add(this, &SelectionEvents::OnSelectionChanged);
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
}

void UndoInvokeHelper::Describe(Type<UndoInvokeHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.Undo.UndoInvokeHelper").Base<Behaviour>();
    t.Method("Undo", [](UndoInvokeHelper&) { UndoManager::Undo(); });
    t.Method("Redo", [](UndoInvokeHelper&) { UndoManager::Redo(); });
}

}  // namespace game
