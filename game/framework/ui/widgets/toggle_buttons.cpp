#include "game/framework/ui/widgets/toggle_buttons.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/types/type.h"

using namespace engine;

namespace game {

void ToggleButton::OnAwake() {
    Button::OnAwake();
    clicked.Add(this, &ToggleButton::Flip);
    SetWithoutNotify(isOn_);
}
void ToggleButton::SetWithoutNotify(bool on) {
    isOn_ = on;
    if (onGraphic) onGraphic->SetActive(on);
    if (offGraphic) offGraphic->SetActive(!on);
}
void ToggleButton::Flip() {
    SetWithoutNotify(!isOn_);
    onValueChanged.Raise(isOn_);
}

// ---- Groups of toggles

void ButtonToggleGroup::RegisterToggle(IToggleable& toggle) {
    if (!std::ranges::count(toggles_, &toggle)) toggles_.push_back(&toggle);
}
void ButtonToggleGroup::UnregisterToggle(IToggleable& toggle) { std::erase(toggles_, &toggle); }

void ButtonToggleGroup::NotifyToggleOn(IToggleable& toggle) {
    if (!std::ranges::count(toggles_, &toggle)) {
        const auto* stranger = dynamic_cast<Object*>(&toggle);
        throw ArgumentError(
            fmt::format("Toggle {0} is not part of ButtonToggleGroup {1}", stranger ? stranger->Name() : "", Name()));
    }
    for (IToggleable* member : std::vector(toggles_)) {
        member->SetInteractable(member != &toggle || allowToggleOff);
        if (member != &toggle || !member->Selected()) member->DeSelect();
    }
}

void GroupedButton::OnAwake() {
    ButtonExtended::OnAwake();
    if (toggleGroup_) toggleGroup_->RegisterToggle(*this);
}
void GroupedButton::OnDestroy() { SetToggleGroup(nullptr); }
void GroupedButton::SetToggleGroup(ButtonToggleGroup* group) {
    if (toggleGroup_) toggleGroup_->UnregisterToggle(*this);
    toggleGroup_ = group;
    if (group && GetObject().ActiveInHierarchy())
        group->RegisterToggle(*this);  // otherwise it registers when it wakes up, since only then OnDestroy is called
}

// ---- On and off

void GroupedButton::Select() {
    ButtonExtended::Select();
    if (!Toggles()) return;
    isOn_ = true;
    Show(State::Highlighted, !ActiveAndEnabled());
    if (toggleGroup_) toggleGroup_->NotifyToggleOn(*this);
}
void GroupedButton::DeSelect() {
    isOn_ = false;
    Show(State::Normal, false);
}

// A button that is not toggled on shows the selection, or players with keys or a pad wouldn't see where they are.
void GroupedButton::Show(State state, bool instant) {
    if (!Toggles()) return ButtonExtended::Show(state, instant);
    if (isOn_ && state != State::Pressed) return Selectable::Show(State::Highlighted, instant);
    ButtonExtended::Show(state == State::Highlighted && down_ ? State::Normal : state, instant);
}

void GroupedButton::OnPointerDown(canvas::PointerEvent& event) {
    ButtonExtended::OnPointerDown(event);
    down_ = Toggles() && IsInteractable();
}
void GroupedButton::OnPointerUp(canvas::PointerEvent& event) {
    ButtonExtended::OnPointerUp(event);
    down_ = false;
    if (Toggles() && IsInteractable() && IsUnder(event)) Show(State::Highlighted, false);
}
void GroupedButton::OnPointerExit(canvas::PointerEvent& event) {
    ButtonExtended::OnPointerExit(event);
    if (Toggles() && IsInteractable() && !isOn_) Show(State::Normal, false);
}

void ButtonToggle::Toggle(bool active) {
    if (active != isOn_) active ? Select() : DeSelect();
}
void ButtonToggle::OnPointerClick(canvas::PointerEvent& event) {
    GroupedButton::OnPointerClick(event);
    if (IsInteractable()) Toggle();
}
void ButtonToggle::OnSubmit(canvas::EventData& data) {
    canvas::PointerEvent click;
    OnPointerClick(click);
    GroupedButton::OnSubmit(data);
    Selectable::Select();
}

void ToggleableSelectable::OnPointerClick(canvas::PointerEvent& event) {
    GroupedButton::OnPointerClick(event);
    if (!IsInteractable() || !toggleGroup_) return;
    isOn_ = !isOn_;
    toggleGroup_->NotifyToggleOn(*this);
}

// ---- Names in scenes and templates

void ToggleButton::Describe(Type<ToggleButton>& t) {
    t.Name("VYRFramework.ToggleButton").Base<Button>();
    t.Field("_isOn", &ToggleButton::isOn_);
    t.Field("onValueChanged", &ToggleButton::onValueChanged);
    t.Field("onGraphic", &ToggleButton::onGraphic);
    t.Field("offGraphic", &ToggleButton::offGraphic);
    t.Property("IsOn", &ToggleButton::IsOn, &ToggleButton::SetWithoutNotify);
}
void ButtonToggleGroup::Describe(Type<ButtonToggleGroup>& t) {
    t.Name("VYRFramework.ButtonToggleGroup").Base<Behaviour>();
    t.Field("allowToggleOff", &ButtonToggleGroup::allowToggleOff);
}
void GroupedButton::Describe(Type<GroupedButton>& t) {
    t.Name("VYRFramework.GroupedButton").Base<ButtonExtended>();
    t.Field("toggleGroup", &GroupedButton::toggleGroup_);
    t.Field("selected", &GroupedButton::isOn_);
}
void ButtonToggle::Describe(Type<ButtonToggle>& t) { t.Name("VYRFramework.ButtonToggle").Base<GroupedButton>(); }
void ToggleableSelectable::Describe(Type<ToggleableSelectable>& t) {
    t.Name("VYRFramework.ToggleableSelectable").Base<GroupedButton>();
}

}  // namespace game
