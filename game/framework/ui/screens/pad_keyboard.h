#pragma once

#include <memory>

#include "engine/input/device.h"
#include "engine/scene/behaviour.h"
#include "game/framework/ui/screens/on_screen_keyboard.h"

namespace game {

// Lets players with a pad write: A in any text field opens the keyboard on the screen. What it types arrives like the keys
// of a real one, so the field's limits and its Return work. Typing on a real keyboard closes it. Stands in Game.scene.
class PadKeyboard final : public engine::Behaviour {
public:
    static bool IsOpen();
    static void Open();  // over the field that has just got the focus

    void OnEnable() override;
    void OnDisable() override;

    static void Describe(engine::Type<PadKeyboard>&);

private:
    class Screen;

    void BeginFrame();
    engine::ui::TextEdit* Written() const;  // nullptr: nobody writes
    void Show();
    // The key that the player has pressed on the pad in this frame. Held keys repeat; the stick counts as the cross
    engine::Key ReadPad();
    void Strike(engine::Key);

    engine::Subscription beginFrame_;
    std::shared_ptr<engine::Keyboard> keys_;
    std::unique_ptr<Screen> screen_;
    engine::Key held_{};
    double nextRepeat_ = 0;
    bool isWanted_ = false;
};

}  // namespace game
