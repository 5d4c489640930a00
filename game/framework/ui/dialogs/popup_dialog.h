#pragma once

#include "game/framework/ui/dialogs/popup_dialog_base.h"

namespace engine {
class Texture;
}

namespace game {

// What a popup shows, and whom it tells. What is empty takes no room.
struct Popup {
    struct Button {
        LanguageKey label;
        std::function<void()> pressed = {};  // after the popup began to close
        bool primary = false;                // the one that counts
    };

    LanguageKey title = {}, message = {};
    engine::Ref<engine::Texture> picture = {};
    std::vector<Button> buttons = {};   // in the order of reading
    int backButton = -1;                // the index of that which the back key presses; -1: the key does nothing
    std::function<void()> back = {};    // in place of that: the key closes the popup, and this follows
    std::function<void()> closed = {};  // when it is gone, however it went
};

// For what none of the other kinds shows: a picture, any number of buttons. It survives the loading of scenes.
class PopupDialog final : public PopupDialogBase {
public:
    static PopupDialog& Show(Popup);
    using PopupDialogBase::Show;  // again, after Hide

    static void Describe(engine::Type<PopupDialog>&);

private:
    bool WireUI(doc::Element& root) override;
    bool OnBackRequested() override;

    engine::Ref<engine::Texture> picture_;
    std::function<void()> back_;
};

}  // namespace game
