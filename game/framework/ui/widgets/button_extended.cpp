#include "game/framework/ui/widgets/button_extended.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/event_system.h"
#include "game/framework/ui/input/navigation.h"
#include "game/framework/ui/input/raycasters.h"

using namespace engine;

namespace game {

static constexpr float REPEAT_START_SPEED = 3, REPEAT_TARGET_SPEED = 10;  // clicks a second
static constexpr double REPEAT_ACCEL_TIME = 1.5;                          // real seconds from one to the other

canvas::Selectable* FindUnblocked(canvas::Selectable& from, canvas::Direction direction) {
    using canvas::Navigation;
    if (from.navigation.mode == Navigation::Explicit) return from.Selectable::Find(direction);
    const bool goesThere = from.navigation.mode & (IsHorizontal(direction) ? Navigation::Horizontal : Navigation::Vertical);
    return goesThere ? BlockableExtensions::FindSelectableUnblocked(from, VectorOf(direction)) : nullptr;
}
canvas::Selectable* ButtonExtended::Find(canvas::Direction direction) { return FindUnblocked(*this, direction); }

canvas::Label* ButtonExtended::Text() const { return Get<canvas::Label>(Where::Below, Inactive::Include); }

void ButtonExtended::SetValue(float now) {
    value_ = now;
    onValueChanged.Raise(now);
}

// ---- The button's look

ButtonExtended::State ButtonExtended::Unhighlighted(State state) const {
    return state == State::Highlighted && highlightRequiresPointerDown && !wasPressed_ ? State::Normal : state;
}
void ButtonExtended::Show(State state, bool instant) { Button::Show(Unhighlighted(state), instant); }

// ---- Pointers

bool ButtonExtended::IsUnder(const canvas::PointerEvent& event) const {
    return Rectangle().Contains(event.position, EventCameraOf(*this));
}

void ButtonExtended::OnPointerDown(canvas::PointerEvent& event) {
    Button::OnPointerDown(event);
    SetValue(1);
    wasPressed_ = true;
    if (event.button == canvas::PointerEvent::Button::Left) StartRepeater();
    onPointerDown.Raise(event);
}
void ButtonExtended::OnPointerUp(canvas::PointerEvent& event) {
    Button::OnPointerUp(event);
    SetValue(0);
    wasPressed_ = false;
    StopRepeater();
    if (auto* system = ui::EventSystem::Current(); system && !IsUnder(event)) system->Select(nullptr);
    onPointerUp.Raise(event);
}
void ButtonExtended::OnPointerClick(canvas::PointerEvent& event) {
    if (event.dragging) return;
    if (repeatable) StopRepeater();  // it clicked when it was pressed
    else Button::OnPointerClick(event);
}
void ButtonExtended::OnPointerEnter(canvas::PointerEvent& event) {
    Button::OnPointerEnter(event);
    onPointerEnter.Raise(event);
}
void ButtonExtended::OnPointerExit(canvas::PointerEvent& event) {
    Button::OnPointerExit(event);
    StopRepeater();
    onPointerExit.Raise(event);
}
void ButtonExtended::OnDisable() {
    Button::OnDisable();
    SetValue(0);
    StopRepeater();
}

void ButtonExtended::StartRepeater() {
    StopRepeater();
    if (repeatable && ActiveAndEnabled()) repeater_ = StartRoutine(Repeat());
}
Task<> ButtonExtended::Repeat() {
    const double start = Time::Real();
    while (IsInteractable()) {
        Press();
        const float speed = Lerp(REPEAT_START_SPEED, REPEAT_TARGET_SPEED, float((Time::Real() - start) / REPEAT_ACCEL_TIME));
        co_await GameSeconds(double(1 / speed));
    }
}

void ButtonExtended::Describe(Type<ButtonExtended>& t) {
    t.Name("VYRFramework.ButtonExtended").Base<Button>();
    t.Field("repeatable", &ButtonExtended::repeatable);
    t.Field("highlightRequiresPointerDown", &ButtonExtended::highlightRequiresPointerDown);
    t.Field("onValueChanged", &ButtonExtended::onValueChanged);
    t.Field("onPointerDown", &ButtonExtended::onPointerDown);
    t.Field("onPointerUp", &ButtonExtended::onPointerUp);
    t.Field("onPointerEnter", &ButtonExtended::onPointerEnter);
    t.Field("onPointerExit", &ButtonExtended::onPointerExit);
}

}  // namespace game
