#pragma once

#include <array>
#include <optional>

#include "engine/types/record.h"
#include "game/editor/viewport/pointer.h"

namespace game {

enum class FreeCameraControlMode { None, Orbit, Pan, Dolly, Look };

// What the player asks of the free camera. Only presses that begin outside the interface count.
//     right button          looks; W A S D or the arrows fly, Q and E sink and rise, Shift is fast
//     middle button         pans
//     Alt and a button      left orbits, middle glides over the ground, right moves in and out
//     one finger            glides, or rises and sinks when the camera looks at the horizon
//     two fingers           turn, tilt and pinch
//     double click or tap   focuses
class FreeCameraInput {
public:
    struct Settings {
        float horizonAngleLow = 1, horizonAngleHigh = 20;  // degrees below and above it that still count
        float mouseDollySpeed = 25, keyboardMoveSpeed = 50, keyboardFastSpeedMultiplier = 5;
        float touchGlideMultiplier = 20, touchElevationMultiplier = 20;
        float touchZoomMultiplier = 10, touchOrbitMultiplier = 90;

        static void Describe(engine::Type<Settings>&);
    };
    static constexpr float kLeastSquare = 0.001f;  // smaller inputs, squared, count as none

    void Read(const Settings&, engine::Vec3 cameraForward);  // once a frame

    // These keep their values while there is no new input, so that the camera can slow down smoothly.
    engine::Vec3 movementInput;            // in the camera's space
    bool useDeltaTimeForMovement = false;  // true: the input is per second; false: per frame
    bool glides = false;                   // x and y are right and back over the ground
    engine::Vec2 rotationInput;            // yaw and pitch, degrees a frame
    bool orbits = false;

    // Input of this frame:
    FreeCameraControlMode mode = FreeCameraControlMode::None;
    std::optional<engine::Vec2> doubleTap;

private:
    void ReadDoubleClick();
    void ProcessKeyboardInput(const Settings&);
    void ProcessTouchDoubleTapFocus();
    void ProcessTouchInput(const Settings&, engine::Vec3 cameraForward);
    void ReadTwoFingers(const Settings&, const engine::Touch&, const engine::Touch&);
    void Move(engine::Vec3, bool speed, bool overGround);
    void Turn(engine::Vec2, bool orbit);

    // by mouse button: whether it was pressed outside the interface, and is still held
    std::array<bool, 3> heldOutsideUi_{};
    std::array<bool, 2> ownFingers_{};  // by finger: it began outside the interface, and no tool has claimed it
    DoubleClickHelper mouseDoubleClickHelper_;
    engine::Vec2 focusTapPosition_;  // where the first tap of a double tap was, in shares of the screen
    std::optional<double> touchFocusTapTime_;
};

}  // namespace game
