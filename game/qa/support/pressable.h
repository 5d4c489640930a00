#pragma once

#include <functional>

#include "engine/ui/doc/element.h"

namespace game {

// Rows, cards and tabs that are pressed like buttons, also by keys and a controller.
inline void MakePressable(engine::ui::doc::Element& element, std::function<void()> pressed) {
    element.focusable = true;
    element.Tap(pressed);
    element.On<engine::ui::doc::Submit>([pressed = std::move(pressed)](engine::ui::doc::Submit& e) {
        e.Stop();
        pressed();
    });
}

}  // namespace game
