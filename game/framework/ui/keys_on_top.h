#pragma once

#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"

namespace game {

// The modal dialog on top has all keys, buttons and sticks, and reads them in its OnUpdate. After that they are covered here, so
// that nothing beneath hears of them: no dialog, no menu, and no truck. A pedal that is still held when the dialog has gone
// counts. UXMLDialog adds one to each modal dialog.
class KeysOnTop final : public engine::Behaviour {
public:
    // Lets all others hear the keys in this frame, too: a camera behind the dialog is flown by them. Call it in the dialog's
    // OnUpdate.
    static void Share();

    void OnUpdate() override;
    static constexpr int kOrder = engine::Order::kKeysOnTop;

    static void Describe(engine::Type<KeysOnTop>&);
};

}  // namespace game
