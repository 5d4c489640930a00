#pragma once

#include <span>
#include <vector>

#include "engine/ui/sprite/control.h"
#include "game/driving/input/touch_input.h"
#include "game/framework/ui/canvas_names.h"
#include "game/framework/ui/menu.h"

namespace game {
class ButtonExtended;
}

// Controls on the screen for templates that are canvases or sprite menus. They only offer their values: the player's truck
// listens to UIButtonDrive.
namespace game {

// A stick that leans towards a pointer. Distances in the world.
struct StickModel {
    engine::Ref<engine::SceneObject> stick, base;
    float radius = 0.2f, inputRadius = 0.1f;  // how far the stick leans; how far a pointer must move it for the full value
    engine::Vec2 axes;                        // -1 to 1

    // Moves the control towards a place on the screen, as the main camera sees it
    void Lean(engine::Vec3 centre, engine::Vec2 screen);
    void Recentre();
    void Hide(bool) const;

    static void Describe(engine::Type<StickModel>&);
};

// Two joysticks and the buttons of a truck. Whatever the template leaves out is passed over.
class VehicleInputUI final : public Menu {
public:
    using Button = engine::Ref<ButtonExtended>;

    engine::Ref<canvas::RectTransform> joystickLeftArea, joystickRightArea;
    StickModel leftJoystick, rightJoystick;
    Button buttonForward, buttonReverse, buttonLeft, buttonRight;
    Button buttonCamera, buttonRespawn, buttonFireAction, buttonPause;
    engine::Ref<engine::SceneObject> arrow;

    float currentSteeringValue = 0, currentThrottleValue = 0;  // values of the buttons: -1, 0 or 1

    static VehicleInputUI* Instance() { return instance_.Get(); }
    static void SetControls(InputMode steering, InputMode throttle);
    void ConfigureControlsForModes(InputMode steering, InputMode throttle);
    void SetAllButtonsActive(bool);
    void ShowUIButtons(std::span<const Button>);  // shows these buttons, and hides all others

    // The arrow is aimed by these calls, not in each frame.
    void InitialiseArrow(engine::SceneObject& forwardObject, engine::Vec3 target);
    void ArrowPosition(engine::Vec3 target);
    void ChangeForwardObject(engine::SceneObject& object) { forwardObject_ = &object; }
    void SetArrowAlwaysOn();
    void DeinitialiseArrow();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<VehicleInputUI>&);

private:
    void WireHeld(const Button&, float& value, float direction);
    void Follow(const canvas::RectTransform* area, StickModel&, int& finger, int other);

    static inline engine::Ref<VehicleInputUI> instance_;

    std::vector<engine::Subscription> wires_;
    int leftJoystickTouchId_ = -1, rightJoystickTouchId_ = -1;
    engine::Ref<engine::SceneObject> forwardObject_;
    bool arrowAlwaysOn_ = false;
};

class UIButtonJoystick final : public engine::ui::sprite::Control {
public:
    StickModel model;

    static void Describe(engine::Type<UIButtonJoystick>&);

protected:
    void OnInput(const engine::ui::sprite::Input&) override;
    bool KeepsDrags() const override { return true; }
};

// Shakes its object to say no.
class UIAnimation final : public engine::Behaviour {
public:
    void Error();

    void OnAwake() override;
    static void Describe(engine::Type<UIAnimation>&);

private:
    engine::Vec3 p_;  // its position at rest, to which it returns after a shake
};

}  // namespace game
