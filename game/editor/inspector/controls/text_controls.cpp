#include "game/editor/inspector/controls/text_controls.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/input/screen.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/widgets/text_field.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

constexpr std::string_view kMixedText = "-";

// ---- Texts to edit

void StringInputControl::OnAwake() {
    m_inputField->changed.Add(this, &StringInputControl::OnTyped);
    m_inputField->submitted.Add(this, &StringInputControl::OnSubmitted);
    m_inputField->ended.Add(this, &StringInputControl::OnEnded);
    m_inputField->onInputFieldSelected.Add(this, &StringInputControl::OnSelected);
    m_inputField->onInputFieldDeselected.Add(this, &StringInputControl::OnDeselected);
}

void StringInputControl::UpdateDisplay() {
    if (m_inputField->Editing()) return;
    mixed_ = !CompareValues();
    m_inputField->SetQuietly(mixed_ ? std::string(kMixedText) : GetFirstValue().Text());
}

// Escape brings the sign for different texts back, and that is nobody's text.
void StringInputControl::OnTyped(const std::string& text) { mixed_&& text == kMixedText ? RevertValue() : SetValue(text); }

void StringInputControl::OnCancelPendingInput() { m_inputField->Deactivate(); }

// ---- Values to read

void DisplayControl::OnAwake() { m_button->clicked.Add(this, &DisplayControl::OnClick); }

void DisplayControl::Configure(std::string_view buttonName, const DisplayOptions& options) {
    valueLabel = options.valueLabel;
    Localize(m_buttonText.Get(), LanguageKey::FromData(buttonName));
    m_buttonImage->sprite = options.buttonSprite;
    m_buttonImage->GetObject().SetActive(options.buttonSprite);
}

void DisplayControl::SetMethod(IInspectable& target, std::string name) {
    m_methodTarget = &target, m_methodName = std::move(name);
}

void DisplayControl::RegisterOpenButtonSelection(IInspectable& target, std::function<bool()> showsButton) {
    m_openCloseCallbacks.BindTarget(&target, std::move(showsButton));
    DirtyControl();
}

void DisplayControl::OnTargetUnregistered(const Ref<IInspectable>& target) {
    InspectorMemberControl::OnTargetUnregistered(target);
    m_openCloseCallbacks.UnbindTarget(target);
    if (target == m_methodTarget) m_methodTarget = ActiveTargets().empty() ? nullptr : ActiveTargets().front();
}

bool DisplayControl::ShowsButton() const {
    for (const Ref<IInspectable>& target : ActiveTargets())
        if (const auto asked = m_openCloseCallbacks.FindCallbacksForTarget(target); !asked.empty()) return asked[0]();
    return false;
}

void DisplayControl::UpdateDisplay() {
    m_display->text = GetFirstValue().Text() + valueLabel;
    m_button->GetObject().SetActive(ShowsButton());
}

void DisplayControl::OnClick() {
    if (m_methodName.empty() || !m_methodTarget) return;
    if (const auto* method = InspectorHelper::GetMethod(RecordOf(*m_methodTarget), m_methodName, true))
        method->Call(m_methodTarget);
    else Log::Warning(fmt::format("Method '{}' not found on target '{}'.", m_methodName, m_methodTarget->Name()));
}

// ---- Help

ToolTipControl& ToolTipControl::CreateToolTip(std::string messageKey, SceneObject& parent) {
    auto& control = parent.Add<ToolTipControl>();
    control.m_Message = std::move(messageKey);
    control.tooltipInstance = &Assets::Instantiate("RuntimeEditor/Inspector/ToolTipUI", &parent.GetTransform());
    control.HideTooltip();
    return control;
}

void ToolTipControl::OnPointerDown(canvas::PointerEvent&) { ShowTooltip(*Get<canvas::RectTransform>()); }

void ToolTipControl::ShowTooltip(const canvas::RectTransform& target) {
    std::string text = Language::GetTranslation(LanguageKey::FromData(m_Message));
    text.insert(std::min(text.find(' '), text.size()), "</color>");
    tooltipInstance->SetActive(true);
    tooltipInstance->Get<canvas::Label>(Where::Below)->text = "<color=orange>" + text;

    // Its upper right corner meets the lower left one of the target, a little further right.
    const Vec3 way = target.Corners()[0] - tooltipInstance->Get<canvas::RectTransform>()->Corners()[2];
    Transform& place = tooltipInstance->GetTransform();
    place.SetPosition(place.Position() + way + Vec3{0.05f * float(Screen::Width()), 0, 0});
}

// ---- Names

void StringInputControl::Describe(Type<StringInputControl>& t) {
    t.Name("StringInputControl").Base<InspectorMemberControl>();
    t.Field("m_inputField", &StringInputControl::m_inputField);
    t.Field("m_submitOnFocusLoss", &StringInputControl::m_submitOnFocusLoss);
}

void LabelControl::Describe(Type<LabelControl>& t) { t.Name("LabelControl").Base<InspectorMemberControl>(); }

void DisplayControl::Describe(Type<DisplayControl>& t) {
    t.Name("DisplayControl").Base<InspectorMemberControl>();
    t.Field("m_display", &DisplayControl::m_display);
    t.Field("m_button", &DisplayControl::m_button);
    t.Field("m_buttonText", &DisplayControl::m_buttonText);
    t.Field("m_buttonImage", &DisplayControl::m_buttonImage);
}

void ToolTipControl::Describe(Type<ToolTipControl>& t) { t.Name("ToolTipControl").Base<Behaviour>(); }

}  // namespace VYRGames::RuntimeEditor::Inspector
