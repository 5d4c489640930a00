#pragma once

#include <span>
#include <string>
#include <utility>

#include "engine/core/event.h"
#include "engine/ui/doc/element.h"

// Elements for documents that offer choices as small rounded buttons. Their look is up to the document's sheets.
namespace game {

// Exactly one of its chips is selected. Without chips, the row is hidden.
class PlacementPillRow final : public engine::ui::doc::Element {
public:
    static constexpr const char* ChipClass = "placement-chip";
    static constexpr const char* ChipActiveClass = "placement-chip-active";
    using Option = std::pair<std::string, std::string>;  // key and label

    PlacementPillRow();

    void SetOptions(std::span<const Option>);  // selects the first option
    const std::string& SelectedKey() const { return selectedKey_; }
    engine::Event<std::string> changed;  // also raised with an empty key whenever the options are removed

    static void Describe(engine::Type<PlacementPillRow>&);

private:
    void SelectKey(std::string key);

    std::string selectedKey_;
};

// Shrinks what has the class "pill-chip" in it when it is narrower than it was designed for.
class ResponsivePillContainer final : public engine::ui::doc::Element {
public:
    ResponsivePillContainer();

    float referenceWidth = 720, minScale = 0.55f, magnification = 1;

    static void ApplyChipScale(Element& scope, std::string_view chipClass, float scale, float magnification);

    static void Describe(engine::Type<ResponsivePillContainer>&);
};

}  // namespace game
