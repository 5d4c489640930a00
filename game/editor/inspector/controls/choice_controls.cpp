#include "game/editor/inspector/controls/choice_controls.h"

#include <cctype>

#include "engine/scene/find.h"
#include "engine/types/convert.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/member_values.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"

using namespace engine;

namespace game {

// ---- Toggles

void ToggleControl::OnAwake() { toggle->changed.Add(this, &ToggleControl::OnToggled); }

void ToggleControl::UpdateDisplay() {
    toggle->SetQuietly(GetFirstValue() == Value(true));
    if (!conditionText_.HasKey() || !conditionText) return;
    std::string text(Language::GetTranslation(conditionText_.With(CurrentAmount(), maxAmount_)));
    const size_t lastWord = text.rfind(' ') + 1;
    conditionText->text = text.insert(lastWord, "<color=yellow>") + "</color>";
}

void ToggleControl::OnToggled(bool on) {
    Turn(on);
    fulfilledCondition.Raise(on);
    for (const auto& target : Targets(ActiveTargets()))
        for (const auto& callback : conditionCallbacks_.FindCallbacksForTarget(target)) callback();
}

// The whole group is one edit: if only half of it were undone, two toggles would be on.
void ToggleControl::Turn(bool on) {
    SetValue(on);
    if (on && !groupId_.empty())
        for (ToggleControl* other : Find::All<ToggleControl>(Inactive::Include))
            if (other != this && other->groupId_ == groupId_) other->SetValue(false);
    CommitChanges();
}

ToggleControl& ToggleControl::CreateToggleConditionProperty(const AssetKey& key, LanguageKey conditionText, int maxAmount,
                                                            const engine::Member& member, const LanguageKey& name,
                                                            Transform& parent) {
    auto& row = Create<ToggleControl>(key, member, name, parent);
    row.conditionText_ = std::move(conditionText);
    row.maxAmount_ = maxAmount;
    return row;
}

void ToggleControl::RegisterActionConditionCallback(IInspectable& target, std::function<void()> callback) {
    if (CanBind(target)) conditionCallbacks_.BindTarget(&target, std::move(callback));
}

void ToggleControl::RegisterIntConditionCallback(IInspectable& target, std::function<int()> amount) {
    if (CanBind(target)) conditionAmountCallback_.BindTarget(&target, std::move(amount));
}

void ToggleControl::OnTargetUnregistered(const Ref<IInspectable>& target) {
    InspectorMemberControl::OnTargetUnregistered(target);
    conditionCallbacks_.UnbindTarget(target);
    conditionAmountCallback_.UnbindTarget(target);
}

bool ToggleControl::HasCondition() const { return !conditionCallbacks_.IsEmpty(); }

int ToggleControl::CurrentAmount() const {
    for (const auto& target : ActiveTargets())
        if (const auto amounts = conditionAmountCallback_.FindCallbacksForTarget(target); !amounts.empty())
            return amounts[0]();
    return 0;
}

void ToggleControl::OnEnable() {
    if (!HasCondition()) return;
    SetValue(CurrentAmount() > 1);
    CommitChanges();
}

void ToggleControl::OnConditionChanged(bool met) {
    if (!HasCondition()) return Turn(met);
    const bool showsCondition = enabledObject && conditionText;
    if (showsCondition) toggle->interactable = met;
    if (showsCondition || !met) onToggleChange.Raise(met);
    Turn(showsCondition && met);
}

void ToggleLabelColor::OnLateUpdate() {
    if (!toggle) toggle = Get<canvas::Toggle>(Where::Above);
    if (toggle && label) label->colour = toggle->On() ? onColor : offColor;
}

// ---- Lists

void DropdownPresetControl::OnAwake() { dropdown->changed.Add(this, &DropdownPresetControl::OnChosen); }

std::string DropdownPresetControl::FormatKeys(std::string_view key) {
    std::string text;
    for (const char letter : key) {
        if (!text.empty() && text.back() != ' ' && std::isupper(static_cast<unsigned char>(letter))) text += ' ';
        text += letter;
    }
    return text;
}

std::string DropdownPresetControl::TextOf(std::string_view key) {
    const std::string english = FormatKeys(key);
    return Said(english);
}

void DropdownPresetControl::SetOptions(std::vector<Value> values, const std::vector<std::string>& texts) {
    options_ = std::move(values);
    std::vector<canvas::Dropdown::Option> shown;
    for (const std::string& text : texts) shown.push_back({text});
    dropdown->SetOptions(std::move(shown));
}

void DropdownPresetControl::UpdateDisplay() { dropdown->SetQuietly(IndexOfChoice(options_, GetFirstValue())); }

void DropdownPresetControl::OnChosen(int chosen) {
    SetValue(ValueOf(chosen));
    CommitChanges();
}

// ---- Enumerations

static int64_t BitsOf(const Value& value) { return *Convert(value, RecordOf<int64_t>()).value().As<int64_t>(); }

void EnumControl::InitFromMemberAttributes(const engine::Member& member) {
    InspectorControl::InitFromMemberAttributes(member);
    dropdown->several = member.Type().IsFlags();
    std::vector<Value> values;
    std::vector<std::string> names;
    for (const engine::Member& value : member.Type().Members()) {
        if (dropdown->several && BitsOf(value.Get()) == 0) continue;
        values.push_back(value.Get());
        names.push_back(TextOf(value.Name()));
    }
    SetOptions(std::move(values), names);
}

// The dropdown has a bit for each line, which need not be that of its value.
void EnumControl::UpdateDisplay() {
    if (!dropdown->several) return DropdownPresetControl::UpdateDisplay();
    const int64_t held = BitsOf(GetFirstValue());
    int lines = 0;
    for (int i = 0; i < std::ssize(options_); i++)
        if ((held & BitsOf(options_[i])) == BitsOf(options_[i])) lines |= 1 << i;
    dropdown->SetQuietly(lines);
}

Value EnumControl::ValueOf(int chosen) const {
    if (!dropdown->several) return options_.at(chosen);
    int64_t bits = 0;
    for (int i = 0; i < std::ssize(options_); i++)
        if (chosen & 1 << i) bits |= BitsOf(options_[i]);
    return Convert(bits, Member().Type()).value();
}

// ---- Names

void ToggleControl::Describe(Type<ToggleControl>& t) {
    t.Name("ToggleControl").Base<InspectorMemberControl>();
    t.Field("m_toggle", &ToggleControl::toggle);
    t.Field("m_conditionText", &ToggleControl::conditionText);
    t.Field("m_EnabledObject", &ToggleControl::enabledObject);
    t.Field("m_onToggleChange", &ToggleControl::onToggleChange);
    t.Field("m_fulfilledCondition", &ToggleControl::fulfilledCondition);
    t.Method("OnConditionChanged", &ToggleControl::OnConditionChanged);
}

void ToggleLabelColor::Describe(Type<ToggleLabelColor>& t) {
    t.Name("ToggleLabelColor").Base<Behaviour>();
    t.Field("m_toggle", &ToggleLabelColor::toggle);
    t.Field("m_label", &ToggleLabelColor::label);
    t.Field("m_offColor", &ToggleLabelColor::offColor);
    t.Field("m_onColor", &ToggleLabelColor::onColor);
}

void DropdownPresetControl::Describe(Type<DropdownPresetControl>& t) {
    t.Name("DropdownPresetControl").Base<InspectorMemberControl>();
    t.Field("m_dropdown", &DropdownPresetControl::dropdown);
}

void EnumControl::Describe(Type<EnumControl>& t) { t.Name("EnumControl").Base<DropdownPresetControl>(); }

}  // namespace game
