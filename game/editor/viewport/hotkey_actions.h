#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace VYRGames::RuntimeEditor {

// Control+Z, Control+Y, Delete and F, unless the player is writing a text.
class HotkeyActions final : public engine::Behaviour {
public:
    engine::WiredEvent<> m_deleteAction, m_focusAction, m_redoAction, m_undoAction;

    // For buttons that do the same.
    void InvokeDeleteEvent() { m_deleteAction.Raise(); }
    void InvokeFocusEvent() { m_focusAction.Raise(); }
    void InvokeRedoEvent() { m_redoAction.Raise(); }
    void InvokeUndoEvent() { m_undoAction.Raise(); }

    void OnLateUpdate() override;

    static void Describe(engine::Type<HotkeyActions>&);
};

}  // namespace VYRGames::RuntimeEditor
