#include "game/screens/menus/pills.h"

#include <algorithm>
#include <cmath>

#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/markup.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

// ---- The row

PlacementPillRow::PlacementPillRow() { SetClasses("placement-pill-row hidden"); }

void PlacementPillRow::SetOptions(std::span<const Option> options) {
    Clear();
    Class("hidden", options.empty());
    if (options.empty()) {
        selectedKey_.clear();
        changed.Raise(std::string());
        return;
    }
    for (const auto& [key, label] : options) {
        const auto chip = AddNew<Button>(label);
        chip->Class(ChipClass);
        chip->data = key;
        chip->clicked.Add([this, key] { SelectKey(key); }).Forget();
    }
    SelectKey(options.front().first);
}

void PlacementPillRow::SelectKey(std::string key) {
    const bool isAnother = std::exchange(selectedKey_, key) != key;
    for (const auto& chip : Children()) {
        const auto* own = std::any_cast<std::string>(&chip->data);
        chip->Class(ChipActiveClass, own && *own == key);
    }
    if (isAnother) changed.Raise(key);
}

void PlacementPillRow::Describe(Type<PlacementPillRow>& t) { t.Name("PlacementPillRow").Base<Element>(); }

// ---- The container

ResponsivePillContainer::ResponsivePillContainer() {
    Class("pill-container-vertical");
    On<GeometryChanged>([this](GeometryChanged& e) {
        if (!(e.now.width > 1 && referenceWidth > 1)) return;
        ApplyChipScale(*this, "pill-chip", std::max(minScale, std::min(e.now.width / referenceWidth, 1.f)), magnification);
    });
}

void ResponsivePillContainer::ApplyChipScale(Element& scope, std::string_view chipClass, float scale, float magnification) {
    const auto scaled = [&](float designed) { return std::nearbyint(designed * scale * std::max(magnification, 0.01f)); };
    const float height = scaled(50);
    for (const auto& chip : scope.FindAll({}, chipClass)) {
        Style& style = chip->Inline();
        style.FontSize(scaled(23)).Height(height).MinHeight(height).MinWidth(height).BorderRadius(height / 2);
        style.PaddingLeft(scaled(20)).PaddingRight(scaled(20));
        style.MarginRight(scaled(6)).MarginTop(scaled(4)).MarginBottom(scaled(4));
    }
}

void ResponsivePillContainer::Describe(Type<ResponsivePillContainer>& t) {
    using T = ResponsivePillContainer;
    t.Name("ResponsivePillContainer").Base<Element>();
    t.Field("ReferenceWidth", &T::referenceWidth).With(Attribute{"reference-width"});
    t.Field("MinScale", &T::minScale).With(Attribute{"min-scale"});
    t.Field("Magnification", &T::magnification).With(Attribute{"magnification"});
}

}  // namespace game
