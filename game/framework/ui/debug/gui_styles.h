#pragma once

#include "engine/ui/gui.h"

// Styles for screens of the immediate GUI.
namespace game {

// Looks in five colours, with letters that double on screens of 1280 lines. They follow the screen: ask in each OnGui.
class GUIStyles {
public:
    using Look = engine::ui::gui::Look;

    // A colour left at zero is white; that behind labels stays clear.
    GUIStyles(engine::Colour labelText, engine::Colour label, engine::Colour buttonText, engine::Colour button,
              engine::Colour buttonPressed);

    Look FlatMedium() const;  // the look of a button
    Look Normal() const { return Label(17, engine::ui::FontStyle::Normal); }
    Look H1() const { return Label(70); }
    Look H2() const { return Label(60); }
    Look H5() const { return Label(30); }
    Look H6() const { return Label(20); }

private:
    Look Label(float size, engine::ui::FontStyle = engine::ui::FontStyle::Bold) const;

    engine::Colour labelTextColor_, labelColor_, buttonTextColor_, buttonColor_, buttonPressedColor_;
};

// A view that scrolls when it is dragged, as all of the immediate GUI do.
namespace GUILayouts {
[[nodiscard]] inline engine::Vec2 BeginTouchScrollView(engine::Vec2 position, engine::ui::gui::As as = {}) {
    return engine::ui::gui::Scroll(position, as);
}
inline void EndTouchScrollView() { engine::ui::gui::End(); }
}  // namespace GUILayouts

}  // namespace game
