#include "game/framework/ui/widgets/growing_buttons.h"

#include <algorithm>

#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/input/navigation.h"

using namespace engine;

namespace game {
namespace {

// Each frame takes a larger share of what is left.
Task<> ScaleTowards(Ref<Transform> place, Vec3 scale, float seconds) {
    const double start = Time::Now();
    while (place) {
        const auto elapsed = float(Time::Now() - start);
        place->SetLocalScale(elapsed >= seconds ? scale : Lerp(place->LocalScale(), scale, elapsed / seconds));
        if (elapsed >= seconds) break;
        co_await NextFrame();
    }
}

bool IsAnyPointerDown() { return Input::Held(Key::MouseLeft) || !Input::Touches().empty(); }
bool IsAFingerLifted() {
    return std::ranges::any_of(Input::Touches(), [](const Touch& finger) {
        return finger.phase == TouchPhase::Ended || finger.phase == TouchPhase::Cancelled;
    });
}

}  // namespace

// ---- Growing

void ButtonSelectGrow::OnAwake() {
    ButtonExtended::OnAwake();
    TakeInitialScale();
}
void ButtonSelectGrow::OnEnable() {
    TakeInitialScale();
    ButtonExtended::OnEnable();
}
void ButtonSelectGrow::TakeInitialScale() {
    if (!target) return;
    initialScale_ = target->GetTransform().LocalScale();
    if (!Near(initialScale_, Vec3())) return;
    Log::Error("The scale of " + Name() + " was zero; one is used instead.", this);
    initialScale_ = Vec3::One();
}

void ButtonSelectGrow::Show(State state, bool instant) {
    ButtonExtended::Show(state, instant);
    if (state == State::Selected) return;
    const float factor = state == State::Highlighted ? scaleFactor : state == State::Pressed ? (1 + scaleFactor) / 2 : 1;
    Grow(initialScale_ * factor, growTime, instant);
}
void ButtonSelectGrow::Grow(Vec3 scale, float seconds, bool instant) {
    if (target) growing_ = ScaleTowards(&target->GetTransform(), scale, instant || !ActiveAndEnabled() ? 0 : seconds);
}
void ButtonSelectGrow::OnPointerExit(canvas::PointerEvent& event) {
    ButtonExtended::OnPointerExit(event);
    if (IsInteractable()) Show(State::Normal, false);
}

// ---- Flashing

void ButtonFlash::Show(State state, bool instant) {
    if (state == State::Selected) return;
    ButtonSelectGrow::Show(state == State::Highlighted && !inside_ ? State::Normal : state, instant);
}
void ButtonFlash::OnPointerEnter(canvas::PointerEvent& event) {
    inside_ = true;
    ButtonSelectGrow::OnPointerEnter(event);
}
void ButtonFlash::OnPointerExit(canvas::PointerEvent& event) {
    inside_ = false;
    ButtonSelectGrow::OnPointerExit(event);
}
void ButtonFlash::OnPointerClick(canvas::PointerEvent& event) {
    ButtonSelectGrow::OnPointerClick(event);
    simulation_ = Flash();
}
void ButtonFlash::SimulatePress() {
    Show(State::Pressed, false);
    simulation_ = Flash();
}
Task<> ButtonFlash::Flash() {
    co_await RealSeconds(double(resetTime));
    if (IsInteractable()) Show(State::Highlighted, false);
}

// ---- Swiping

void ButtonSwipe::OnPointerDown(canvas::PointerEvent& event) {
    if (AsVirtual(event)) return;
    initiatedClick_ = true;
    ButtonExtended::OnPointerDown(event);
}
void ButtonSwipe::OnPointerUp(canvas::PointerEvent& event) {
    SetValue(0);
    initiatedClick_ = false;
    ButtonExtended::OnPointerUp(event);
}

void ButtonSwipe::OnPointerEnter(canvas::PointerEvent& event) {
    if (AsVirtual(event)) return;
    initiatedClick_ = false;
    // The finger came down on this button, which will click by itself
    const bool isNewPress = event.position == event.pressPosition;
    if (!IsInteractable() || !IsAnyPointerDown() || isNewPress) return ButtonExtended::OnPointerEnter(event);
    SetValue(1);
    if (auto* former = event.pressed ? event.pressed->Get<Selectable>() : nullptr) former->OnPointerUp(event);
    event.pressed = &GetObject();
    ButtonExtended::OnPointerEnter(event);
    if (IsAFingerLifted()) return;
    ButtonExtended::OnPointerDown(event);
    Select();
    event.canClick = false;  // it has just clicked
    clicked.Raise();
}
void ButtonSwipe::OnPointerExit(canvas::PointerEvent& event) {
    SetValue(0);
    if (AsVirtual(event)) return;
    if (initiatedClick_ && IsInteractable() && IsAnyPointerDown()) {
        initiatedClick_ = false;
        ButtonExtended::OnPointerUp(event);
    }
    ButtonSelectGrow::OnPointerExit(event);
}

// ---- The look without a button

void FauxHighlight::OnAwake() {
    if (targetGraphic) initialScale_ = targetGraphic->GetTransform().LocalScale();
}
void FauxHighlight::OnEnable() {
    RefreshColour(true);
    SetSelected(selected_);
}
void FauxHighlight::SetInteractable(bool now) {
    interactable_ = now;
    RefreshColour(false);
}
void FauxHighlight::SetSelected(bool now) {
    selected_ = now;
    RefreshColour(false);
    grow_.Stop();
    if (targetGraphic && ActiveAndEnabled())
        grow_ =
            StartRoutine(ScaleTowards(&targetGraphic->GetTransform(), initialScale_ * (now ? scaleFactor : 1), growTime));
}
void FauxHighlight::RefreshColour(bool instant) {
    const Colour colour = !interactable_ ? colors.disabled : selected_ ? colors.highlighted : colors.normal;
    if (targetGraphic) targetGraphic->Fade(colour, instant ? 0 : colors.fadeSeconds, true);
}

// ---- Names in scenes and templates

void ButtonSelectGrow::Describe(Type<ButtonSelectGrow>& t) {
    t.Name("VYRFramework.ButtonSelectGrow").Base<ButtonExtended>();
    t.Field("scaleFactor", &ButtonSelectGrow::scaleFactor);
    t.Field("growTime", &ButtonSelectGrow::growTime);
}
void ButtonFlash::Describe(Type<ButtonFlash>& t) {
    t.Name("VYRFramework.ButtonFlash").Base<ButtonSelectGrow>();
    t.Field("resetTime", &ButtonFlash::resetTime);
    t.Method("SimulatePress", &ButtonFlash::SimulatePress);
}
void ButtonSwipe::Describe(Type<ButtonSwipe>& t) { t.Name("VYRFramework.ButtonSwipe").Base<ButtonSelectGrow>(); }
void FauxHighlight::Describe(Type<FauxHighlight>& t) {
    t.Name("VYRFramework.FauxHighlight").Base<Behaviour>();
    t.Field("interactable", &FauxHighlight::interactable_);
    t.Field("selected", &FauxHighlight::selected_);
    t.Field("targetGraphic", &FauxHighlight::targetGraphic);
    t.Field("colors", &FauxHighlight::colors);
    t.Field("scaleFactor", &FauxHighlight::scaleFactor);
    t.Field("growTime", &FauxHighlight::growTime);
    t.Method("Select", &FauxHighlight::Select);
    t.Method("Deselect", &FauxHighlight::Deselect);
}

}  // namespace game
