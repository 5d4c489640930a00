#include "game/framework/ui/debug/gui_styles.h"

#include "engine/input/screen.h"

using namespace engine;
namespace gui = engine::ui::gui;

namespace game {

static Colour OrWhite(Colour colour) { return Near(colour, Colour()) ? Colour::White() : colour; }

static gui::Look Scaled(gui::Part part, float size, ui::FontStyle style) {
    constexpr int kReferenceHeight = 640;
    gui::Look look = gui::Skin(part);
    if (const int factor = Screen::Height() / kReferenceHeight)
        look.size = size * float(factor);  // on small screens, the skin's own size
    look.style = style;
    look.padding.left = look.padding.right = std::floor(std::max(float(Screen::Width()) * 0.005f, 3.f));
    return look;
}

GUIStyles::GUIStyles(Colour labelText, Colour label, Colour buttonText, Colour button, Colour buttonPressed)
    : labelTextColor_(OrWhite(labelText)),
      labelColor_(label),
      buttonTextColor_(OrWhite(buttonText)),
      buttonColor_(OrWhite(button)),
      buttonPressedColor_(OrWhite(buttonPressed)) {}

gui::Look GUIStyles::FlatMedium() const {
    gui::Look look = Scaled(gui::Part::Button, 30, ui::FontStyle::Bold);
    look.normal = look.hover = look.focused = {buttonTextColor_, buttonColor_};
    look.active = {buttonTextColor_, buttonPressedColor_};
    return look;
}
gui::Look GUIStyles::Label(float size, ui::FontStyle style) const {
    gui::Look look = Scaled(gui::Part::Label, size, style);
    look.normal = {labelTextColor_, labelColor_};
    look.markup = true;
    return look;
}

}  // namespace game
