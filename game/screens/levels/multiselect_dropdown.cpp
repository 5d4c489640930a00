#include "game/screens/levels/multiselect_dropdown.h"

#include "engine/ui/doc/fields.h"
#include "game/framework/localization/language.h"
#include "game/online/levels/names.h"

namespace KRB::OnlineLevelStore {

MultiselectDropdown::MultiselectDropdown(const std::vector<LanguageKey>& options, int value,
                                         std::function<void(int)> onValueChanged)
    : m_label(std::make_shared<doc::Button>()), list_(std::make_shared<doc::Element>()), m_value(value) {
    AddPart(m_label);
    AddPart(list_);
    m_label->SetName("modes");
    m_label->Class("multiselect");
    m_label->clicked.Add([this] { SetOpen(!IsOpen()); }).Forget();
    list_->SetClasses("panel multiselect-list hidden");
    for (const LanguageKey& option : options) {
        const int bit = 1 << names_.size();
        const auto toggle = list_->AddNew<doc::Toggle>();
        toggle->SetCaption(names_.emplace_back(Language::GetTranslation(option)));
        toggle->SetQuietly(value & bit);
        toggle->On<doc::Changed<bool>>([this, bit, onValueChanged](doc::Changed<bool>& change) {
            m_value = change.now ? m_value | bit : m_value & ~bit;
            UpdateDisplayLabels();
            onValueChanged(m_value);
        });
    }
    UpdateDisplayLabels();
}

void MultiselectDropdown::SetOpen(bool open) {
    if (open == IsOpen()) return;
    list_->Class("hidden", !open);
    m_label->Focus();
}

void MultiselectDropdown::UpdateDisplayLabels() {
    if (m_value == 0) return m_label->Set(Language::GetTranslation({"nothing", "Nothing"}));
    if (m_value == (1 << names_.size()) - 1) return m_label->Set(Language::GetTranslation({"all_modes", "All Modes"}));
    std::string chosen;
    for (std::size_t i = 0; i < names_.size(); i++)
        if (m_value >> i & 1) chosen += (chosen.empty() ? "" : ",") + names_[i];
    m_label->Set(chosen);
}

}  // namespace KRB::OnlineLevelStore
