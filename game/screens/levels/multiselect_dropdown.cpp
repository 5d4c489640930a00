#include "game/screens/levels/multiselect_dropdown.h"

#include "engine/ui/doc/fields.h"
#include "game/framework/localization/language.h"

namespace game {

MultiselectDropdown::MultiselectDropdown(const std::vector<LanguageKey>& options, int value,
                                         std::function<void(int)> onValueChanged)
    : label_(std::make_shared<doc::Button>()), list_(std::make_shared<doc::Element>()), value_(value) {
    AddPart(label_);
    AddPart(list_);
    label_->SetName("modes");
    label_->Class("multiselect");
    label_->clicked.Add([this] { SetOpen(!IsOpen()); }).Forget();
    const auto arrow = label_->AddNew<doc::Element>();
    arrow->SetClasses("ui-dropdown__arrow");
    arrow->picks = false;
    list_->SetClasses("panel multiselect-list hidden");
    for (const LanguageKey& option : options) {
        const int bit = 1 << names_.size();
        const auto toggle = list_->AddNew<doc::Toggle>();
        toggle->SetCaption(names_.emplace_back(Language::GetTranslation(option)));
        toggle->SetQuietly(value & bit);
        toggle->On<doc::Changed<bool>>([this, bit, onValueChanged](doc::Changed<bool>& change) {
            value_ = change.now ? value_ | bit : value_ & ~bit;
            UpdateDisplayLabels();
            onValueChanged(value_);
        });
    }
    UpdateDisplayLabels();
}

void MultiselectDropdown::SetOpen(bool open) {
    if (open == IsOpen()) return;
    list_->Class("hidden", !open);
    label_->Focus();
}

void MultiselectDropdown::UpdateDisplayLabels() {
    if (value_ == 0) return label_->Set(Language::GetTranslation({"nothing", "Nothing"}));
    if (value_ == (1 << names_.size()) - 1) return label_->Set(Language::GetTranslation({"all_modes", "All Modes"}));
    std::string chosen;
    for (std::size_t i = 0; i < names_.size(); i++)
        if (value_ >> i & 1) chosen += (chosen.empty() ? "" : ",") + names_[i];
    label_->Set(chosen);
}

}  // namespace game
