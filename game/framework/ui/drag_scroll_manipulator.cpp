#include "game/framework/ui/drag_scroll_manipulator.h"

#include <cmath>
#include <memory>

#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"

using namespace engine::ui::doc;

namespace game {

// Sliders keep the pointer, however it strays.
static bool IsOnSlider(const Element* pressed, const Element& view) {
    for (; pressed && pressed != &view; pressed = pressed->Parent())
        if (dynamic_cast<const Slider*>(pressed) || dynamic_cast<const IntegerSlider*>(pressed)) return true;
    return false;
}

void DragScrollManipulator::AddTo(ScrollView& view) const {
    struct Grip {
        int pointer = -1;
        float y = 0, offset = 0;  // when it went down
    };
    const auto grip = std::make_shared<Grip>();
    Element& window = view.Viewport();
    window.On<PointerDown>(
        [grip, &view, &window](PointerDown& e) {
            const bool fits = view.Content().World().height <= window.World().height;
            *grip = fits || IsOnSlider(e.target.get(), window) ? Grip() : Grip{e.pointer, e.at.y, view.Offset().y};
        },
        Phase::Down);
    window.On<PointerMove>(
        [grip, &view, &window, threshold = this->threshold](PointerMove& e) {
            if (e.pointer != grip->pointer || !(e.held & 1)) return;
            if (std::abs(e.at.y - grip->y) > threshold) window.Capture(e.pointer);
            if (window.Holds(e.pointer)) view.ScrollTo({view.Offset().x, grip->offset + grip->y - e.at.y});
        },
        Phase::Down);
    window.On<PointerUp>([grip](PointerUp&) { *grip = {}; }, Phase::Down);
}

}  // namespace game
