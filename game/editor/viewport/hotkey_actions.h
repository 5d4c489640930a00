#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace game {

// Control+Z, Control+Y, Delete and F, unless the player is writing a text.
class HotkeyActions final : public engine::Behaviour {
public:
    engine::WiredEvent<> deleteAction, focusAction, redoAction, undoAction;

    // For buttons that do the same as a key.
    void InvokeDeleteEvent() { deleteAction.Raise(); }
    void InvokeFocusEvent() { focusAction.Raise(); }
    void InvokeRedoEvent() { redoAction.Raise(); }
    void InvokeUndoEvent() { undoAction.Raise(); }

    void OnLateUpdate() override;

    static void Describe(engine::Type<HotkeyActions>&);
};

}  // namespace game
