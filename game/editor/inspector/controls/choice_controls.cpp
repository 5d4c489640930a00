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

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

// ---- Toggles

void ToggleControl::OnAwake() { m_toggle->changed.Add(this, &ToggleControl::OnToggled); }

void ToggleControl::UpdateDisplay() {
    m_toggle->SetQuietly(GetFirstValue() == Value(true));
    if (!conditionText.HasKey() || !m_conditionText) return;
    std::string text(Language::GetTranslation(conditionText.With(CurrentAmount(), MaxAmount)));
    const size_t lastWord = text.rfind(' ') + 1;
    m_conditionText->text = text.insert(lastWord, "<color=yellow>") + "</color>";
}

void ToggleControl::OnToggled(bool on) {
    Turn(on);
    m_fulfilledCondition.Raise(on);
    for (const auto& target : Targets(ActiveTargets()))
        for (const auto& callback : m_conditionCallbacks.FindCallbacksForTarget(target)) callback();
}

// The whole group is one edit: half of it undone would leave two on.
void ToggleControl::Turn(bool on) {
    SetValue(on);
    if (on && !m_groupId.empty())
        for (ToggleControl* other : Find::All<ToggleControl>(Inactive::Include))
            if (other != this && other->m_groupId == m_groupId) other->SetValue(false);
    CommitChanges();
}

ToggleControl& ToggleControl::CreateToggleConditionProperty(const AssetKey& key, LanguageKey conditionText, int maxAmount,
                                                            const engine::Member& member, const LanguageKey& name,
                                                            Transform& parent) {
    auto& row = Create<ToggleControl>(key, member, name, parent);
    row.conditionText = std::move(conditionText);
    row.MaxAmount = maxAmount;
    return row;
}

void ToggleControl::RegisterActionConditionCallback(IInspectable& target, std::function<void()> callback) {
    if (CanBind(target)) m_conditionCallbacks.BindTarget(&target, std::move(callback));
}

void ToggleControl::RegisterIntConditionCallback(IInspectable& target, std::function<int()> amount) {
    if (CanBind(target)) m_conditionAmountCallback.BindTarget(&target, std::move(amount));
}

void ToggleControl::OnTargetUnregistered(const Ref<IInspectable>& target) {
    InspectorMemberControl::OnTargetUnregistered(target);
    m_conditionCallbacks.UnbindTarget(target);
    m_conditionAmountCallback.UnbindTarget(target);
}

bool ToggleControl::HasCondition() const { return !m_conditionCallbacks.IsEmpty(); }

int ToggleControl::CurrentAmount() const {
    for (const auto& target : ActiveTargets())
        if (const auto amounts = m_conditionAmountCallback.FindCallbacksForTarget(target); !amounts.empty())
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
    const bool showsCondition = m_EnabledObject && m_conditionText;
    if (showsCondition) m_toggle->interactable = met;
    if (showsCondition || !met) m_onToggleChange.Raise(met);
    Turn(showsCondition && met);
}

void ToggleLabelColor::OnLateUpdate() {
    if (!m_toggle) m_toggle = Get<canvas::Toggle>(Where::Above);
    if (m_toggle && m_label) m_label->colour = m_toggle->On() ? m_onColor : m_offColor;
}

// ---- Lists

void DropdownPresetControl::OnAwake() { m_dropdown->changed.Add(this, &DropdownPresetControl::OnChosen); }

std::string DropdownPresetControl::FormatKeys(std::string_view key) {
    std::string text;
    for (const char letter : key) {
        if (!text.empty() && text.back() != ' ' && std::isupper(static_cast<unsigned char>(letter))) text += ' ';
        text += letter;
    }
    return text;
}

void DropdownPresetControl::SetOptions(std::vector<Value> values, const std::vector<std::string>& texts) {
    m_options = std::move(values);
    std::vector<canvas::Dropdown::Option> shown;
    for (const std::string& text : texts) shown.push_back({text});
    m_dropdown->SetOptions(std::move(shown));
}

void DropdownPresetControl::UpdateDisplay() { m_dropdown->SetQuietly(IndexOfChoice(m_options, GetFirstValue())); }

void DropdownPresetControl::OnChosen(int chosen) {
    SetValue(ValueOf(chosen));
    CommitChanges();
}

// ---- Enumerations

static int64_t BitsOf(const Value& value) { return *Convert(value, RecordOf<int64_t>()).value().As<int64_t>(); }

void EnumControl::InitFromMemberAttributes(const engine::Member& member) {
    InspectorControl::InitFromMemberAttributes(member);
    m_dropdown->several = member.Type().IsFlags();
    std::vector<Value> values;
    std::vector<std::string> names;
    for (const engine::Member& value : member.Type().Members()) {
        if (m_dropdown->several && BitsOf(value.Get()) == 0) continue;
        values.push_back(value.Get());
        names.emplace_back(value.Name());
    }
    SetOptions(std::move(values), names);
}

// The dropdown has a bit for each line, which need not be that of its value.
void EnumControl::UpdateDisplay() {
    if (!m_dropdown->several) return DropdownPresetControl::UpdateDisplay();
    const int64_t held = BitsOf(GetFirstValue());
    int lines = 0;
    for (int i = 0; i < std::ssize(m_options); i++)
        if ((held & BitsOf(m_options[i])) == BitsOf(m_options[i])) lines |= 1 << i;
    m_dropdown->SetQuietly(lines);
}

Value EnumControl::ValueOf(int chosen) const {
    if (!m_dropdown->several) return m_options.at(chosen);
    int64_t bits = 0;
    for (int i = 0; i < std::ssize(m_options); i++)
        if (chosen & 1 << i) bits |= BitsOf(m_options[i]);
    return Convert(bits, Member().Type()).value();
}

// ---- Names

void ToggleControl::Describe(Type<ToggleControl>& t) {
    t.Name("ToggleControl").Base<InspectorMemberControl>();
    t.Field("m_toggle", &ToggleControl::m_toggle);
    t.Field("m_conditionText", &ToggleControl::m_conditionText);
    t.Field("m_EnabledObject", &ToggleControl::m_EnabledObject);
    t.Field("m_onToggleChange", &ToggleControl::m_onToggleChange);
    t.Field("m_fulfilledCondition", &ToggleControl::m_fulfilledCondition);
    t.Method("OnConditionChanged", &ToggleControl::OnConditionChanged);
}

void ToggleLabelColor::Describe(Type<ToggleLabelColor>& t) {
    t.Name("ToggleLabelColor").Base<Behaviour>();
    t.Field("m_toggle", &ToggleLabelColor::m_toggle);
    t.Field("m_label", &ToggleLabelColor::m_label);
    t.Field("m_offColor", &ToggleLabelColor::m_offColor);
    t.Field("m_onColor", &ToggleLabelColor::m_onColor);
}

void DropdownPresetControl::Describe(Type<DropdownPresetControl>& t) {
    t.Name("DropdownPresetControl").Base<InspectorMemberControl>();
    t.Field("m_dropdown", &DropdownPresetControl::m_dropdown);
}

void EnumControl::Describe(Type<EnumControl>& t) { t.Name("EnumControl").Base<DropdownPresetControl>(); }

}  // namespace VYRGames::RuntimeEditor::Inspector
