#include "game/editor/inspector/controls/text_controls.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/input/screen.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/right_to_left.h"
#include "game/framework/ui/widgets/text_field.h"

using namespace engine;

namespace game {

constexpr std::string_view kMixedText = "-";

// ---- Texts to edit

void StringInputControl::OnAwake() {
    inputField->changed.Add(this, &StringInputControl::OnTyped);
    inputField->submitted.Add(this, &StringInputControl::OnSubmitted);
    inputField->ended.Add(this, &StringInputControl::OnEnded);
    inputField->onInputFieldSelected.Add(this, &StringInputControl::OnSelected);
    inputField->onInputFieldDeselected.Add(this, &StringInputControl::OnDeselected);
}

void StringInputControl::UpdateDisplay() {
    if (inputField->Editing()) return;
    mixed_ = !CompareValues();
    inputField->SetQuietly(mixed_ ? std::string(kMixedText) : GetFirstValue().Text());
}

// While several objects differ, the field shows a sign for that. Escape brings the sign back, and it must not be taken for a
// text.
void StringInputControl::OnTyped(const std::string& text) { mixed_&& text == kMixedText ? RevertValue() : SetValue(text); }

void StringInputControl::OnCancelPendingInput() { inputField->Deactivate(); }

// ---- Values to read

void DisplayControl::OnAwake() { button->clicked.Add(this, &DisplayControl::OnClick); }

void DisplayControl::Configure(std::string_view buttonName, const DisplayOptions& options) {
    valueLabel_ = options.valueLabel;
    Localize(buttonText.Get(), LanguageKey::FromData(buttonName));
    buttonImage->sprite = options.buttonSprite;
    buttonImage->GetObject().SetActive(options.buttonSprite);
    if (!buttonName.empty()) return;
    // A button with only a picture leaves its room to the value.
    display->Get<canvas::LayoutElement>()->flexible.x = 44;
    button->Get<canvas::LayoutElement>()->flexible.x = 10;
}

void DisplayControl::SetMethod(IInspectable& target, std::string name) {
    methodTarget_ = &target, methodName_ = std::move(name);
}

void DisplayControl::RegisterOpenButtonSelection(IInspectable& target, std::function<bool()> showsButton) {
    openCloseCallbacks_.BindTarget(&target, std::move(showsButton));
    DirtyControl();
}

void DisplayControl::OnTargetUnregistered(const Ref<IInspectable>& target) {
    InspectorMemberControl::OnTargetUnregistered(target);
    openCloseCallbacks_.UnbindTarget(target);
    if (target == methodTarget_) methodTarget_ = ActiveTargets().empty() ? nullptr : ActiveTargets().front();
}

bool DisplayControl::ShowsButton() const {
    for (const Ref<IInspectable>& target : ActiveTargets())
        if (const auto asked = openCloseCallbacks_.FindCallbacksForTarget(target); !asked.empty()) return asked[0]();
    return false;
}

void DisplayControl::UpdateDisplay() {
    display->text = GetFirstValue().Text() + valueLabel_;
    button->GetObject().SetActive(ShowsButton());
}

void DisplayControl::OnClick() {
    if (methodName_.empty() || !methodTarget_) return;
    if (const auto* method = InspectorHelper::GetMethod(RecordOf(*methodTarget_), methodName_, true))
        method->Call(methodTarget_);
    else Log::Warning(fmt::format("Method '{}' not found on target '{}'.", methodName_, methodTarget_->Name()));
}

// ---- Help

ToolTipControl& ToolTipControl::CreateToolTip(std::string messageKey, SceneObject& parent) {
    auto& control = parent.Add<ToolTipControl>();
    control.message_ = std::move(messageKey);
    control.tooltipInstance_ = &Assets::Instantiate("RuntimeEditor/Inspector/ToolTipUI", &parent.GetTransform());
    control.HideTooltip();
    return control;
}

void ToolTipControl::OnPointerDown(canvas::PointerEvent&) { ShowTooltip(*Get<canvas::RectTransform>()); }

void ToolTipControl::ShowTooltip(const canvas::RectTransform& target) {
    std::string text = Language::GetTranslation(LanguageKey::FromData(message_));
    auto& label = *tooltipInstance_->Get<canvas::Label>(Where::Below);
    label.style.fromRight = HasJoinedForms(text);
    if (label.style.fromRight) text = Reversed(text);  // into reading order, as such labels want it
    text.insert(std::min(text.find(' '), text.size()), "</color>");
    tooltipInstance_->SetActive(true);
    label.text = "<color=orange>" + text;

    // Moves it so that its upper right corner meets the target's lower left one, and then a little to the right.
    const Vec3 way = target.Corners()[0] - tooltipInstance_->Get<canvas::RectTransform>()->Corners()[2];
    Transform& place = tooltipInstance_->GetTransform();
    place.SetPosition(place.Position() + way + Vec3{0.05f * float(Screen::Width()), 0, 0});
}

// ---- Names

void StringInputControl::Describe(Type<StringInputControl>& t) {
    t.Name("StringInputControl").Base<InspectorMemberControl>();
    t.Field("m_inputField", &StringInputControl::inputField);
    t.Field("m_submitOnFocusLoss", &StringInputControl::submitOnFocusLoss);
}

void LabelControl::Describe(Type<LabelControl>& t) { t.Name("LabelControl").Base<InspectorMemberControl>(); }

void DisplayControl::Describe(Type<DisplayControl>& t) {
    t.Name("DisplayControl").Base<InspectorMemberControl>();
    t.Field("m_display", &DisplayControl::display);
    t.Field("m_button", &DisplayControl::button);
    t.Field("m_buttonText", &DisplayControl::buttonText);
    t.Field("m_buttonImage", &DisplayControl::buttonImage);
}

void ToolTipControl::Describe(Type<ToolTipControl>& t) { t.Name("ToolTipControl").Base<Behaviour>(); }

}  // namespace game
