#pragma once

#include "engine/ui/doc/basics.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// A button that says which game modes are chosen, and opens a list of toggles below itself.
class MultiselectDropdown final : public game::doc::Element {
public:
    // Bit i of the value stands for option i.
    MultiselectDropdown(const std::vector<LanguageKey>& options, int value, std::function<void(int)> onValueChanged);

    bool IsOpen() const { return !list_->Has("hidden"); }
    void SetOpen(bool);

private:
    void UpdateDisplayLabels();

    game::doc::Ptr<game::doc::Button> label_;
    game::doc::Ptr<game::doc::Element> list_;
    std::vector<std::string> names_;
    int value_;
};

}  // namespace game
