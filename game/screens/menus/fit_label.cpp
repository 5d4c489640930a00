#include "game/screens/menus/fit_label.h"

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

FitLabel::FitLabel() {
    Class("fit-label");
    On<GeometryChanged>([this](GeometryChanged&) { Fit(); });
}

void FitLabel::Set(std::string_view text) {
    if (text == Get()) return;
    Label::Set(text);
    Refit();
}

void FitLabel::Refit() {
    pending_ = true;
    Inline().FontSize(Unset);
    After(1, [this] { Fit(); });
}

static float PanelWidth(const Element& element) {
    const Element* root = &element;
    while (root->Parent()) root = root->Parent();
    return element.OnPanel() ? root->Layout().width : -1;
}

void FitLabel::Fit() {
    const float widthBefore = std::exchange(panelWidth_, PanelWidth(*this));
    if (widthBefore >= 0 && widthBefore != panelWidth_ && !pending_) return Refit();

    const float room = ContentRect().width;
    if (!pending_ || !(room > 0) || Get().empty()) return;
    pending_ = false;
    const float needed = Measured().x;
    if (needed > room + 0.5f) Inline().FontSize(Resolved().FontSize() * std::max(minScale, room / needed));
}

void FitLabel::Describe(Type<FitLabel>& t) {
    t.Name("FitLabel").Base<Label>();
    t.Field("MinScale", &FitLabel::minScale).With(Attribute{"min-scale"});
}

}  // namespace game
