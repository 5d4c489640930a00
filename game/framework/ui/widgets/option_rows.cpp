#include "game/framework/ui/widgets/option_rows.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

static constexpr const char* kSelectedKey = "OptionsSelectedKey";

static void ShowObject(const Ref<Component>& part, bool shown) {
    if (part) part->GetObject().SetActive(shown);
}

void ConduitPanel::OnMove(canvas::MoveEvent& event) {
    const auto across = IsHorizontal(event.direction) ? NavigationDirection::Vertical : NavigationDirection::Horizontal;
    if (Direction() == across) ButtonExtended::OnMove(event);
    else MoveNavigable(*this, event.direction);
}

// ---- What all rows share

void OptionsMenuRowComponent::OnAwake() {
    ConduitPanel::OnAwake();
    if (leftArrowButton) leftArrowButton->clicked.Add(this, &OptionsMenuRowComponent::ClickLeft);
    if (rightArrowButton) rightArrowButton->clicked.Add(this, &OptionsMenuRowComponent::ClickRight);
}
void OptionsMenuRowComponent::OnEnable() {
    ConduitPanel::OnEnable();
    Highlight(CurrentState() == State::Selected);
}

void OptionsMenuRowComponent::Ink(const Ref<canvas::Label>& label, bool highlighted) {
    if (label) label->colour = highlighted ? Colour::Black() : Colour::White();
}
void OptionsMenuRowComponent::Highlight(bool highlighted) {
    Ink(displayText, highlighted);
    if (target) target->colour = highlighted ? highlightedColour : normalColour;
}
void OptionsMenuRowComponent::OnSelect(canvas::EventData& data) {
    ConduitPanel::OnSelect(data);
    Highlight(true);
}
void OptionsMenuRowComponent::OnDeselect(canvas::EventData& data) {
    ConduitPanel::OnDeselect(data);
    Highlight(false);
}
void OptionsMenuRowComponent::OnPointerEnter(canvas::PointerEvent& event) {
    if (!AsVirtual(event)) Highlight(true);
}
void OptionsMenuRowComponent::OnPointerExit(canvas::PointerEvent& event) {
    if (!AsVirtual(event)) Highlight(false);
}

void OptionsMenuRowComponent::Disable(const LanguageKey& disableText, ILocalizer& localizer) {
    localizer.Set(*disabledText, disableText);
    ShowEnabled(false);
}
void OptionsMenuRowComponent::ShowEnabled(bool enabled) {
    ShowObject(displayText, enabled);
    ShowObject(disabledText, !enabled);
    if (arrowPanel) arrowPanel->SetActive(enabled);
    canvasGroup->alpha = enabled ? 1 : disableTransparency;
    canvasGroup->interactable = canvasGroup->blocksRays = enabled;
}
void OptionsMenuRowComponent::SetInteractable(bool now) {
    SetEnabled(now);
    interactable = now;
}
void OptionsMenuRowComponent::Destroy() { engine::Destroy(&GetObject()); }

// ---- Two buttons

void OptionsMenuRowDoubleButton::OnAwake() {
    OptionsMenuRowComponent::OnAwake();
    if (leftButton) leftButton->clicked.Add(this, &OptionsMenuRowDoubleButton::RaiseLeft);
    if (rightButton) rightButton->clicked.Add(this, &OptionsMenuRowDoubleButton::RaiseRight);
}
void OptionsMenuRowDoubleButton::Highlight(bool highlighted) {
    OptionsMenuRowComponent::Highlight(highlighted);
    Ink(rightLabel, highlighted);
}
void OptionsMenuRowDoubleButton::OnPointerClick(canvas::PointerEvent& event) {
    const VirtualPointerEvent* pad = AsVirtual(event);
    if (pad && pad->Type() == ActionableType::LeftBumper) leftButton->OnPointerClick(event);
    if (pad && pad->Type() == ActionableType::RightBumper) rightButton->OnPointerClick(event);
}

// ---- A list

void OptionsMenuRowList::SetValue(int value, bool invoke) {
    const auto found = std::ranges::find(listItems, value, &ListItem::listIndex);
    isChosen_ = true;
    Commit(found == listItems.end() ? 0 : int(found - listItems.begin()), invoke);
}
void OptionsMenuRowList::ForceUpdateText() { Commit(isChosen_ ? currentIndex_ : Preferences::Int(kSelectedKey, 0), false); }

void OptionsMenuRowList::Step(int by) {
    const int count = int(listItems.size());
    isChosen_ = true;
    if (count > 0) Commit((currentIndex_ + by + count) % count, true);
}
void OptionsMenuRowList::Commit(int position, bool invoke) {
    if (listItems.empty()) return;
    currentIndex_ = std::clamp(position, 0, int(listItems.size()) - 1);
    const ListItem& item = listItems[std::size_t(currentIndex_)];
    if (listText) listText->text = item.itemName;
    if (!invoke) return;
    Preferences::Set(kSelectedKey, currentIndex_);
    onValueChanged.Raise(item.listIndex);
}

// ---- A slider

void OptionsMenuRowSlider::OnAwake() {
    OptionsMenuRowComponent::OnAwake();
    if (slider) slider->changed.Add(this, &OptionsMenuRowSlider::OnSlid);
}
void OptionsMenuRowSlider::OnSlid(float value) {
    if (!isQuiet_) onValueChanged.Raise(value);
}
void OptionsMenuRowSlider::SetSliderValue(float value, bool invoke) {
    isQuiet_ = !invoke;
    slider->Set(value);
    isQuiet_ = false;
}
void OptionsMenuRowSlider::Step(float by) { slider->Set(slider->Value() + by * slider->High() * controllerMovementPercent); }

// ---- On or off

void OptionsMenuRowToggle::OnStart() {
    clicked.Add(this, &OptionsMenuRowToggle::Flip);
    ToggleState(isOn_, false);
}
void OptionsMenuRowToggle::ToggleState(bool on, bool invoke) {
    ShowObject(offGraphic, !on), ShowObject(offText, !on);
    ShowObject(onGraphic, on), ShowObject(onText, on);
    if (std::exchange(isOn_, on) != on && invoke) onToggle.Raise(on);
}

// ---- Names in scenes and templates

void ConduitPanel::Describe(Type<ConduitPanel>& t) { t.Name("VYRFramework.ConduitPanel").Base<ButtonExtended>(); }
void OptionsMenuRowComponent::Describe(Type<OptionsMenuRowComponent>& t) {
    using Row = OptionsMenuRowComponent;
    t.Name("VYRFramework.OptionsMenuRowComponent").Base<ConduitPanel>();
    t.Field("normalColour", &Row::normalColour);
    t.Field("highlightedColour", &Row::highlightedColour);
    t.Field("disableTransparency", &Row::disableTransparency);
    t.Field("displayText", &Row::displayText);
    t.Field("disabledText", &Row::disabledText);
    t.Field("leftArrowButton", &Row::leftArrowButton);
    t.Field("rightArrowButton", &Row::rightArrowButton);
    t.Field("arrowPanel", &Row::arrowPanel);
    t.Field("canvasGroup", &Row::canvasGroup);
}
void OptionsMenuRowButton::Describe(Type<OptionsMenuRowButton>& t) {
    t.Name("VYRFramework.OptionsMenuRowButton").Base<OptionsMenuRowComponent>();
}
void OptionsMenuRowDoubleButton::Describe(Type<OptionsMenuRowDoubleButton>& t) {
    t.Name("VYRFramework.OptionsMenuRowDoubleButton").Base<OptionsMenuRowComponent>();
    t.Field("leftButton", &OptionsMenuRowDoubleButton::leftButton);
    t.Field("rightButton", &OptionsMenuRowDoubleButton::rightButton);
    t.Field("rightLabel", &OptionsMenuRowDoubleButton::rightLabel);
    t.Field("onClick", &OptionsMenuRowDoubleButton::onClick);
}
void ListItem::Describe(Type<ListItem>& t) {
    t.Name("VYRFramework.ListItem");
    t.Field("itemName", &ListItem::itemName);
    t.Field("listIndex", &ListItem::listIndex);
}
void OptionsMenuRowList::Describe(Type<OptionsMenuRowList>& t) {
    t.Name("VYRFramework.OptionsMenuRowList").Base<OptionsMenuRowComponent>();
    t.Field("listText", &OptionsMenuRowList::listText);
    t.Field("listItems", &OptionsMenuRowList::listItems);
    t.Field("_onValueChanged", &OptionsMenuRowList::onValueChanged);  // the button has an onValueChanged of its own
}
void OptionsMenuRowSlider::Describe(Type<OptionsMenuRowSlider>& t) {
    t.Name("VYRFramework.OptionsMenuRowSlider").Base<OptionsMenuRowComponent>();
    t.Field("controllerMovementPercent", &OptionsMenuRowSlider::controllerMovementPercent);
    t.Field("slider", &OptionsMenuRowSlider::slider);
    t.Field("_onValueChanged", &OptionsMenuRowSlider::onValueChanged);
}
void OptionsMenuRowToggle::Describe(Type<OptionsMenuRowToggle>& t) {
    t.Name("VYRFramework.OptionsMenuRowToggle").Base<OptionsMenuRowComponent>();
    t.Field("offGraphic", &OptionsMenuRowToggle::offGraphic);
    t.Field("onGraphic", &OptionsMenuRowToggle::onGraphic);
    t.Field("offText", &OptionsMenuRowToggle::offText);
    t.Field("onText", &OptionsMenuRowToggle::onText);
    t.Field("isOn", &OptionsMenuRowToggle::isOn_);
    t.Field("onToggle", &OptionsMenuRowToggle::onToggle);
}

}  // namespace game
