#include "game/screens/designer/dialogs/option_pills.h"

#include <algorithm>
#include <utility>

#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/util/trim.h"
#include "game/online/generation/generic_client.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

static std::string Cased(std::string_view text, int (*change)(int)) {
    std::string changed(text);
    for (char& letter : changed)
        if (uint8_t(letter) < 128) letter = char(change(letter));
    return changed;
}

std::string OptionPills::DisplayLabel(const Group& group) {
    const std::string text = Cased(Trim(Trim(group.Label).empty() ? group.Key : group.Label), &std::tolower);
    const auto has = [&](std::initializer_list<const char*> words) {
        return std::ranges::any_of(words, [&](const char* word) { return text.contains(word); });
    };
    if (has({"style"})) return Said("STYLE");
    if (has({"move", "pose", "trick"})) return Said("POSE");
    if (has({"location", "background"})) return Said("BACKGROUND");
    const std::string upper = Cased(group.Label.empty() ? group.Key : group.Label, &std::toupper);
    return upper.empty() ? upper : Language::GetTranslation(LanguageKey::FromData(std::string_view(upper)));
}

const OptionPills::Option* OptionPills::Find(const Group& group, std::string_view key) {
    const auto found = std::ranges::find(group.Options, key, &Option::Key);
    return key.empty() || found == group.Options.end() ? nullptr : &*found;
}

// ---- Rows

void OptionPills::Show(Element& container, AIGenericClient::PillGroups groups) {
    container.Clear();
    rows_.clear();
    groups_ = std::move(groups);
    for (const Group& group : groups_) AddRow(container, group);
}

void OptionPills::AddRow(Element& container, const Group& group) {
    const auto groupRow = container.AddNew();
    groupRow->Class("pill-group-row");
    groupRow->AddNew<Label>(DisplayLabel(group))->SetClasses("pill-group-label caption");
    Row& row = rows_[group.Key];
    row.group = &group;
    row.chipRow = groupRow->AddNew();
    row.chipRow->Class("pill-row-horizontal");
    std::string first;
    for (const Option& option : group.Options) {
        if (option.Key.empty()) continue;
        if (first.empty()) first = option.Key;
        const std::string& label = option.Label.empty() ? option.Key : option.Label;
        const auto chip = row.chipRow->AddNew<Button>(Said(label));
        chip->Class("pill-chip");
        chip->tooltip = option.Snippet;
        chip->clicked.Add([this, name = group.Key, key = option.Key] { Pick(name, key); }).Forget();
        row.chips[option.Key] = chip;
    }
    if (allowsCustom && allowsCustom(group)) AddCustom(*groupRow, row);
    const Parse::Data& before = selected_[group.Key];
    if (row.customRow && !before["custom"].Text().empty()) row.selectedKey = CustomPillSentinel;
    else row.selectedKey = pickedGroups_.contains(group.Key) && Find(group, before.Text()) ? before.Text() : first;
    Sync(row);
}

void OptionPills::AddCustom(Element& groupRow, Row& row) {
    const std::string name = row.group->Key;
    const auto chip = row.chipRow->AddNew<Button>(Said("Custom"));
    chip->SetClasses("ui-button pill-chip pill-chip-custom");
    row.customRow = groupRow.AddNew();
    row.customRow->Class("pill-custom-row");
    const auto back = row.customRow->AddNew<Button>("<");
    back->SetClasses("ui-button pill-chip pill-custom-back");
    row.customField = row.customRow->AddNew<TextField>();
    row.customField->Class("pill-custom-input");
    row.customField->placeholder =
        Language::GetTranslation(LanguageKey("ai_logo_custom_placeholder", "Custom {0}").With(DisplayLabel(*row.group)));
    row.customField->SetQuietly(customTexts_[name]);

    chip->clicked
        .Add([this, name] {
            Pick(name, CustomPillSentinel);
            rows_.at(name).customField->Focus();
        })
        .Forget();
    back->clicked
        .Add([this, name] {
            const auto& options = rows_.at(name).group->Options;
            const auto first = std::ranges::find_if(options, [](const Option& o) { return !o.Key.empty(); });
            Pick(name, first == options.end() ? "" : first->Key);
        })
        .Forget();
    row.customField->On<Changed<std::string>>([this, name](Changed<std::string>& e) {
        customTexts_[name] = e.now;
        Pick(name, CustomPillSentinel);
    });
}

// ---- Choosing

void OptionPills::Pick(const std::string& group, const std::string& option) {
    const auto row = rows_.find(group);
    if (row == rows_.end()) return;
    const bool isNew = std::exchange(row->second.selectedKey, option) != option;
    pickedGroups_.insert(group);
    Sync(row->second);
    const Option* const known = Find(*row->second.group, option);
    if (known && picked && !silent_) picked(group, *known, isNew);
}

void OptionPills::Sync(Row& row) {
    const std::string &group = row.group->Key, &key = row.selectedKey;
    const std::string words(Trim(customTexts_[group]));
    if (key != CustomPillSentinel && !key.empty()) selected_.Set(group, key);
    else if (key == CustomPillSentinel && !words.empty()) selected_.Set(group, Parse::Map{{"custom", words}});
    else selected_.Remove(group);
    for (const auto& [own, chip] : row.chips) chip->Class("pill-chip-active", own == key);
    if (row.customRow) {
        row.chipRow->Class("hidden", key == CustomPillSentinel);
        row.customRow->Class("hidden", key != CustomPillSentinel);
    }
    AIGenericClient::SelectedRotation = AggregateRotation();
}

void OptionPills::Restore(const Parse::Map& saved) {
    silent_ = true;
    for (const Group& group : groups_) {
        const Parse::Data& entry = saved[group.Key];
        const std::string value = entry.Text().empty() ? entry["custom"].Text() : entry.Text();
        if (Trim(value).empty()) continue;
        if (Find(group, value)) {
            Pick(group.Key, value);
            continue;
        }
        customTexts_[group.Key] = value;
        Pick(group.Key, CustomPillSentinel);
        if (const Row& row = rows_.at(group.Key); row.customField) row.customField->SetQuietly(value);
    }
    silent_ = false;
}

const OptionPills::Option* OptionPills::SelectedOption(std::string_view group) const {
    for (const auto& [key, row] : rows_)
        if (Cased(key, &std::toupper) == group) return Find(*row.group, row.selectedKey);
    return nullptr;
}

std::optional<Vec3> OptionPills::AggregateRotation() const {
    std::optional<Vec3> sum;
    for (const auto& [key, row] : rows_)
        if (const Option* option = Find(*row.group, row.selectedKey); option && option->Rotation)
            sum = sum.value_or(Vec3()) + *option->Rotation;
    return sum;
}
std::optional<float> OptionPills::AggregateFov() const {
    for (const Group& group : groups_)
        if (const auto row = rows_.find(group.Key); row != rows_.end())
            if (const Option* option = Find(group, row->second.selectedKey); option && option->Fov) return option->Fov;
    return {};
}

}  // namespace game
