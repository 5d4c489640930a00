#pragma once

#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"

namespace game {

// The modal dialog on top has all keys, buttons and sticks, and reads them in its OnUpdate. After that they are covered here, so
// that nothing beneath hears of them: no dialog, no menu, and no truck. A pedal that is still held when the dialog has gone
// counts. UXMLDialog adds one to each modal dialog. The pause menu and the login form are no documents, and call the functions below.
class KeysOnTop final : public engine::Behaviour {
public:
    // Lets all others hear the keys in this frame, too: a camera behind the dialog is flown by them. Call it in the dialog's
    // OnUpdate.
    static void Share();

    static void CoverAll();  // at the end of OnUpdate, in each frame

    // Keys also go to whatever has the focus, so nothing beneath may have it. Call it in each frame, at kKeysOfDialogs: it takes the
    // focus from all documents up to this order, but for dialogs, which give it up by themselves.
    static void TakeFocus(float order);
    static void ReturnFocus();  // to what had it beneath everything

    void OnUpdate() override;
    static constexpr int kOrder = engine::Order::kKeysOnTop;

    static void Describe(engine::Type<KeysOnTop>&);
};

}  // namespace game
