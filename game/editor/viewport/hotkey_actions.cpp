#include "game/editor/viewport/hotkey_actions.h"

#include "engine/types/type.h"
#include "engine/ui/event_system.h"
#include "game/editor/viewport/pointer.h"

using namespace engine;

namespace game {

void HotkeyActions::OnLateUpdate() {
    if (ui::EventSystem::IsEditingText()) return;
    if (PressedWithControl(Key::Z)) InvokeUndoEvent();
    else if (PressedWithControl(Key::Y)) InvokeRedoEvent();
    else if (PressedAlone(Key::Delete)) InvokeDeleteEvent();
    else if (PressedAlone(Key::F)) InvokeFocusEvent();
}

void HotkeyActions::Describe(Type<HotkeyActions>& t) {
    t.Name("VYRGames.RuntimeEditor.HotkeyActions").Base<Behaviour>();
    t.Field("m_deleteAction", &HotkeyActions::deleteAction);
    t.Field("m_focusAction", &HotkeyActions::focusAction);
    t.Field("m_redoAction", &HotkeyActions::redoAction);
    t.Field("m_undoAction", &HotkeyActions::undoAction);
    t.Method("InvokeDeleteEvent", &HotkeyActions::InvokeDeleteEvent);
    t.Method("InvokeFocusEvent", &HotkeyActions::InvokeFocusEvent);
    t.Method("InvokeRedoEvent", &HotkeyActions::InvokeRedoEvent);
    t.Method("InvokeUndoEvent", &HotkeyActions::InvokeUndoEvent);
}

}  // namespace game
