#include "game/editor/free_camera/free_camera_input.h"

#include "engine/core/time.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {
namespace {

constexpr float kTapSlack = 0.1f;    // between the two of a double tap, in shares of the screen
constexpr float kSweepDegrees = 90;  // for a move of the mouse across the screen

float Axis(std::initializer_list<Key> less, std::initializer_list<Key> more) {
    return float(std::ranges::any_of(more, &Input::Held)) - float(std::ranges::any_of(less, &Input::Held));
}

float GetMaxScreenDimension() { return std::max(ScreenSize().x, ScreenSize().y); }

// Pixels that two fingers went down together.
float PitchOf(Vec2 a, Vec2 b) {
    if ((a.y >= 0) != (b.y >= 0) || std::abs(a.y) < std::abs(a.x) || std::abs(b.y) < std::abs(b.x)) return 0;
    return -(std::abs(a.y) > std::abs(b.y) ? a.y : b.y);
}

}  // namespace

void FreeCameraInput::Read(const Settings& settings, Vec3 cameraForward) {
    doubleTap.reset();
    ReadDoubleClick();
    ProcessKeyboardInput(settings);
    if (mode != FreeCameraControlMode::None) return;
    ProcessTouchDoubleTapFocus();
    ProcessTouchInput(settings, cameraForward);
}

void FreeCameraInput::ReadDoubleClick() {
    if (Input::Pressed(Key::MouseLeft)) m_mouseDoubleClickHelper.NotifyDown();
    if (!Input::Released(Key::MouseLeft)) return;
    m_mouseDoubleClickHelper.NotifyUp();
    const Vec2 at = Input::MousePosition();
    const int clicks = m_mouseDoubleClickHelper.TapCount();
    if (clicks == 1) m_focusTapPosition = ToViewport(at);
    if (clicks == 2 && Distance(ToViewport(at), m_focusTapPosition) <= kTapSlack && !IsOverUi(at)) doubleTap = at;
}

void FreeCameraInput::ProcessKeyboardInput(const Settings& settings) {
    for (int button = 0; button < 3; button++) {
        bool& held = heldOutsideUi_[std::size_t(button)];
        held = Input::Pressed(MouseButton(button)) ? !IsOverUi(Input::MousePosition())
                                                   : held && Input::Held(MouseButton(button));
    }
    const auto [left, right, middle] = heldOutsideUi_;
    const bool alt = Input::Held(Key::LeftAlt);
    const Vec2 look = ToViewport(Input::MouseDelta());
    const float speed = settings.m_keyboardMoveSpeed;
    const float fastSpeed = Input::Held(Key::LeftShift) ? speed * settings.m_keyboardFastSpeedMultiplier : speed;

    using enum FreeCameraControlMode;
    mode = None;
    if (right && alt) {
        mode = Dolly;
        Move({0, 0, -look.y * settings.m_mouseDollySpeed}, false, false);
    } else if (right) {
        mode = Look;
        const Vec3 keys{Axis({Key::A, Key::LeftArrow}, {Key::D, Key::RightArrow}), Axis({Key::Q}, {Key::E}),
                        Axis({Key::S, Key::DownArrow}, {Key::W, Key::UpArrow})};
        Move(keys * fastSpeed, true, false);
        Turn(look * kSweepDegrees, false);
    } else if (left && alt) {
        mode = Orbit;
        Turn(look * Vec2{kSweepDegrees, -kSweepDegrees}, true);
    } else if (middle && alt) {
        mode = Look;
        Move(Vec3{-look.x, look.y, 0} * speed * 10, true, true);
    } else if (middle) {
        mode = Pan;
        Move(Vec3{look.x, look.y, 0} * fastSpeed * -10, true, false);
    }
}

void FreeCameraInput::ProcessTouchDoubleTapFocus() {
    constexpr double kLongestTap = 0.5;  // seconds
    const Touch* touch = FindFinger(0);
    if (FindFinger(1) || InputConsumption::IsInputBeingConsumed(PointerDescription::Touch0)) m_touchFocusTapTime.reset();
    else if (!touch) return;
    else if (touch->phase == TouchPhase::Began && touch->taps == 1) {
        m_focusTapPosition = ToViewport(touch->position);
        m_touchFocusTapTime = Time::Unscaled();
    } else if (touch->phase == TouchPhase::Began && m_touchFocusTapTime) {
        m_touchFocusTapTime = Time::Unscaled();
    } else if (touch->phase == TouchPhase::Ended && m_touchFocusTapTime) {
        if (Time::Unscaled() - *m_touchFocusTapTime >= kLongestTap ||
            Distance(ToViewport(touch->position), m_focusTapPosition) > kTapSlack)
            m_touchFocusTapTime.reset();
        else if (touch->taps == 2 && ownFingers_[0]) doubleTap = touch->position;
    }
}

// The camera claims no finger: a tap must still select, and a tool that takes a finger keeps it.
void FreeCameraInput::ProcessTouchInput(const Settings& settings, Vec3 cameraForward) {
    const Touch* touches[] = {FindFinger(0), FindFinger(1)};
    bool usable[2] = {};
    for (uint8_t id = 0; id < 2; id++) {
        if (!touches[id]) continue;
        if (touches[id]->phase == TouchPhase::Began) ownFingers_[id] = !IsOverUi(touches[id]->position);
        if (InputConsumption::IsInputBeingConsumed({id, true})) ownFingers_[id] = false;
        usable[id] = ownFingers_[id] && touches[id]->phase == TouchPhase::Moved;
    }
    if (usable[0] && usable[1] && !FindFinger(2)) return ReadTwoFingers(settings, *touches[0], *touches[1]);
    if (!usable[0] || touches[1]) return;

    const Vec2 delta = touches[0]->delta;
    const bool seesHorizon = cameraForward.y >= -std::abs(settings.m_horizonAngleLow) * kRadians &&
                             cameraForward.y <= std::abs(settings.m_horizonAngleHigh) * kRadians;
    if (seesHorizon) Move({0, settings.m_touchElevationMultiplier * delta.y / ScreenSize().y, 0}, false, false);
    else Move(Vec3{-delta.x, delta.y, 0} * (settings.m_touchGlideMultiplier / GetMaxScreenDimension()), false, true);
}

void FreeCameraInput::ReadTwoFingers(const Settings& settings, const Touch& a, const Touch& b) {
    const Vec2 now = b.position - a.position, before = now - (b.delta - a.delta);
    const float yaw = std::atan2(before.x * now.y - before.y * now.x, Dot(before, now)) / kRadians;
    Turn({yaw, PitchOf(a.delta, b.delta) / GetMaxScreenDimension() * settings.m_touchOrbitMultiplier}, true);
    Move({0, 0, (Length(now) - Length(before)) / GetMaxScreenDimension() * settings.m_touchZoomMultiplier}, false, false);
}

void FreeCameraInput::Move(Vec3 by, bool speed, bool overGround) {
    if (Dot(by, by) > kLeastSquare) m_movementInput = by, m_useDeltaTimeForMovement = speed, glides = overGround;
}

void FreeCameraInput::Turn(Vec2 by, bool orbit) {
    if (Dot(by, by) > kLeastSquare) m_rotationInput = by, orbits = orbit;
}

void FreeCameraInput::Settings::Describe(Type<Settings>& t) {
    t.Name("VYRGames.RuntimeEditor.FreeCameraInput+Settings");
    t.Field("m_horizonAngleLow", &Settings::m_horizonAngleLow);
    t.Field("m_horizonAngleHigh", &Settings::m_horizonAngleHigh);
    t.Field("m_mouseDollySpeed", &Settings::m_mouseDollySpeed);
    t.Field("m_keyboardMoveSpeed", &Settings::m_keyboardMoveSpeed);
    t.Field("m_keyboardFastSpeedMultiplier", &Settings::m_keyboardFastSpeedMultiplier);
    t.Field("m_touchGlideMultiplier", &Settings::m_touchGlideMultiplier);
    t.Field("m_touchElevationMultiplier", &Settings::m_touchElevationMultiplier);
    t.Field("m_touchZoomMultiplier", &Settings::m_touchZoomMultiplier);
    t.Field("m_touchOrbitMultiplier", &Settings::m_touchOrbitMultiplier);
}

}  // namespace VYRGames::RuntimeEditor
