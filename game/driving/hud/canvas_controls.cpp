#include "game/driving/hud/canvas_controls.h"

#include <algorithm>

#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/rect_transform.h"
#include "game/framework/ui/labels.h"
#include "game/framework/ui/widgets/button_extended.h"

using namespace engine;

namespace game {

static void Switch(Component* part, bool on) {
    if (part) part->GetObject().SetActive(on);
}

// ---- A stick

void StickModel::Lean(Vec3 centre, Vec2 screen) {
    const Camera* const camera = Camera::Main();
    if (!camera || !stick) return;
    Vec3 away = camera->FromScreen({screen.x, screen.y, camera->ToScreen(centre).z}) - centre;
    if (Length(away) > radius) away = Normalise(away) * radius;
    stick->GetTransform().LookAt(centre + away);
    axes = {std::clamp(away.x / inputRadius, -1.f, 1.f), std::clamp(away.y / inputRadius, -1.f, 1.f)};
}

void StickModel::Recentre() {
    axes = {};
    if (stick && base) stick->GetTransform().SetRotation(base->GetTransform().Rotation());
}

void StickModel::Hide(bool hide) const {
    for (const auto& part : {stick, base})
        if (Renderer* renderer = part ? part->Get<Renderer>() : nullptr) renderer->SetEnabled(!hide);
}

void UIButtonJoystick::OnInput(const ui::sprite::Input& event) {
    using enum ui::sprite::Gesture;
    if (event.gesture == Press || event.gesture == Drag) model.Lean(GetTransform().Position(), event.screen);
    else if (event.gesture != NoChange) model.Recentre();
}

// ---- All controls

void VehicleInputUI::OnAwake() {
    Menu::OnAwake();
    instance_ = this;
    leftJoystick.Recentre();
    rightJoystick.Recentre();
    WireHeld(buttonLeft, currentSteeringValue, -1);
    WireHeld(buttonRight, currentSteeringValue, 1);
    WireHeld(buttonReverse, currentThrottleValue, -1);
    WireHeld(buttonForward, currentThrottleValue, 1);
}

// A finger may slide from one button of a pair to the other.
void VehicleInputUI::WireHeld(const Button& button, float& value, float direction) {
    if (!button) return;
    const auto hold = [&value, direction](canvas::PointerEvent&) { value = direction; };
    const auto release = [&value](canvas::PointerEvent&) { value = 0; };
    wires_.push_back(button->onPointerDown.Add(hold));
    wires_.push_back(button->onPointerEnter.Add([hold](canvas::PointerEvent& event) {
        if (!Input::Touches().empty()) hold(event);  // a mouse that only passes over doesn't count
    }));
    wires_.push_back(button->onPointerUp.Add(release));
    wires_.push_back(button->onPointerExit.Add(release));
}

void VehicleInputUI::OnUpdate() {
    Follow(joystickLeftArea.Get(), leftJoystick, leftJoystickTouchId_, rightJoystickTouchId_);
    Follow(joystickRightArea.Get(), rightJoystick, rightJoystickTouchId_, leftJoystickTouchId_);
}

void VehicleInputUI::Follow(const canvas::RectTransform* area, StickModel& model, int& finger, int other) {
    if (!area) return;
    const auto* const sheet = Get<canvas::Canvas>(Where::Above);
    for (const Touch& touch : Input::Touches())
        if (finger < 0 && touch.id != other && touch.phase == TouchPhase::Began &&
            area->Contains(touch.position, sheet ? sheet->camera.Get() : nullptr))
            finger = touch.id;
    if (finger < 0) return;
    const Touch* const touch = Input::FindTouch(finger);
    if (touch && touch->phase != TouchPhase::Ended && touch->phase != TouchPhase::Cancelled)
        return model.Lean(area->GetTransform().Position(), touch->position);
    finger = -1;
    model.Recentre();
}

void VehicleInputUI::SetControls(InputMode steering, InputMode throttle) {
    if (instance_) instance_->ConfigureControlsForModes(steering, throttle);
}

void VehicleInputUI::ConfigureControlsForModes(InputMode steering, InputMode throttle) {
    for (const Button& button : {buttonLeft, buttonRight}) Switch(button.Get(), steering == InputMode::Tap);
    for (const Button& button : {buttonForward, buttonReverse}) Switch(button.Get(), throttle == InputMode::Tap);
    Switch(joystickLeftArea.Get(), steering == InputMode::Joystick);
    Switch(joystickRightArea.Get(), throttle == InputMode::Joystick);
}

void VehicleInputUI::SetAllButtonsActive(bool active) {
    for (const auto& area : {joystickLeftArea, joystickRightArea}) Switch(area.Get(), active);
    for (const Button& button :
         {buttonForward, buttonReverse, buttonLeft, buttonRight, buttonCamera, buttonRespawn, buttonFireAction, buttonPause})
        Switch(button.Get(), active);
}

void VehicleInputUI::ShowUIButtons(std::span<const Button> buttons) {
    SetAllButtonsActive(false);
    for (const Button& button : buttons) Switch(button.Get(), true);
}

// ---- The arrow

void VehicleInputUI::InitialiseArrow(SceneObject& forwardObject, Vec3 target) {
    forwardObject_ = &forwardObject;
    if (arrow) arrow->SetActive(true);
    ArrowPosition(target);
}

void VehicleInputUI::ArrowPosition(Vec3 target) {
    if (!arrow || !forwardObject_) return;
    Transform& arrow = this->arrow->GetTransform();
    arrow.LookAt(arrow.Position() + target - forwardObject_->GetTransform().Position());
}

void VehicleInputUI::SetArrowAlwaysOn() {
    arrowAlwaysOn_ = true;
    if (arrow) arrow->SetActive(true);
}

void VehicleInputUI::DeinitialiseArrow() {
    if (arrow && !arrowAlwaysOn_) arrow->SetActive(false);
    forwardObject_ = nullptr;
}

// ---- UIAnimation: shakes an object to say no

void UIAnimation::OnAwake() { p_ = GetTransform().Position(); }
void UIAnimation::Error() { ShakeAt(GetTransform(), p_); }

// ---- What templates set

void StickModel::Describe(Type<StickModel>& t) {
    t.Name("StickModel");
    t.Field("stick", &StickModel::stick);
    t.Field("base", &StickModel::base);
    t.Field("radius", &StickModel::radius);
    t.Field("inputRadius", &StickModel::inputRadius);
}

void VehicleInputUI::Describe(Type<VehicleInputUI>& t) {
    using T = VehicleInputUI;
    t.Name("VehicleInputUI").Base<Menu>();
    t.Field("_joystickLeftArea", &T::joystickLeftArea);
    t.Field("_joystickRightArea", &T::joystickRightArea);
    t.Field("leftJoystick", &T::leftJoystick);
    t.Field("rightJoystick", &T::rightJoystick);
    t.Field("_buttonForward", &T::buttonForward);
    t.Field("_buttonReverse", &T::buttonReverse);
    t.Field("_buttonLeft", &T::buttonLeft);
    t.Field("_buttonRight", &T::buttonRight);
    t.Field("_buttonCamera", &T::buttonCamera);
    t.Field("_buttonRespawn", &T::buttonRespawn);
    t.Field("_buttonFireAction", &T::buttonFireAction);
    t.Field("_buttonPause", &T::buttonPause);
    t.Field("_arrow", &T::arrow);
}

void UIButtonJoystick::Describe(Type<UIButtonJoystick>& t) {
    t.Name("UIButtonJoystick").Base<Control>();
    t.Field("model", &UIButtonJoystick::model);
}

void UIAnimation::Describe(Type<UIAnimation>& t) {
    t.Name("UIAnimation").Base<Behaviour>();
    t.Method("Error", &UIAnimation::Error);
}

}  // namespace game
