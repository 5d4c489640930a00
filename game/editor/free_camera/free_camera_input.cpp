#include "game/editor/free_camera/free_camera_input.h"

#include "engine/core/time.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

constexpr float kTapSlack = 0.1f;    // how far apart the two taps of a double tap may be, as a share of the screen
constexpr float kSweepDegrees = 90;  // degrees for a move of the mouse across the whole screen

float Axis(std::initializer_list<Key> less, std::initializer_list<Key> more) {
    return float(std::ranges::any_of(more, &Input::Held)) - float(std::ranges::any_of(less, &Input::Held));
}

float GetMaxScreenDimension() { return std::max(ScreenSize().x, ScreenSize().y); }

// By how many pixels two fingers moved down together. 0: they did something else.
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
    if (Input::Pressed(Key::MouseLeft)) mouseDoubleClickHelper_.NotifyDown();
    if (!Input::Released(Key::MouseLeft)) return;
    mouseDoubleClickHelper_.NotifyUp();
    const Vec2 at = Input::MousePosition();
    const int clicks = mouseDoubleClickHelper_.TapCount();
    if (clicks == 1) focusTapPosition_ = ToViewport(at);
    if (clicks == 2 && Distance(ToViewport(at), focusTapPosition_) <= kTapSlack && !IsOverUi(at)) doubleTap = at;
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
    const float speed = settings.keyboardMoveSpeed;
    const float fastSpeed = Input::Held(Key::LeftShift) ? speed * settings.keyboardFastSpeedMultiplier : speed;

    // A drag across the whole screen goes as far as the keys do in a second.
    using enum FreeCameraControlMode;
    mode = None;
    if (right && alt) {
        mode = Dolly;
        Move({0, 0, -look.y * settings.mouseDollySpeed}, false, false);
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
        Move(Vec3{-look.x, look.y, 0} * speed, false, true);
    } else if (middle) {
        mode = Pan;
        Move(Vec3{look.x, look.y, 0} * -fastSpeed, false, false);
    }
}

void FreeCameraInput::ProcessTouchDoubleTapFocus() {
    constexpr double kLongestTap = 0.5;  // seconds
    const Touch* touch = FindFinger(0);
    if (FindFinger(1) || InputConsumption::IsInputBeingConsumed(PointerDescription::Touch0)) touchFocusTapTime_.reset();
    else if (!touch) return;
    else if (touch->phase == TouchPhase::Began && touch->taps == 1) {
        focusTapPosition_ = ToViewport(touch->position);
        touchFocusTapTime_ = Time::Unscaled();
    } else if (touch->phase == TouchPhase::Began && touchFocusTapTime_) {
        touchFocusTapTime_ = Time::Unscaled();
    } else if (touch->phase == TouchPhase::Ended && touchFocusTapTime_) {
        if (Time::Unscaled() - *touchFocusTapTime_ >= kLongestTap ||
            Distance(ToViewport(touch->position), focusTapPosition_) > kTapSlack)
            touchFocusTapTime_.reset();
        else if (touch->taps == 2 && ownFingers_[0]) doubleTap = touch->position;
    }
}

// Fingers are only read, not claimed: a tap must still select, and a tool that takes a finger keeps it.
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
    const bool seesHorizon = cameraForward.y >= -std::abs(settings.horizonAngleLow) * kRadians &&
                             cameraForward.y <= std::abs(settings.horizonAngleHigh) * kRadians;
    if (seesHorizon) Move({0, settings.touchElevationMultiplier * delta.y / ScreenSize().y, 0}, false, false);
    else Move(Vec3{-delta.x, delta.y, 0} * (settings.touchGlideMultiplier / GetMaxScreenDimension()), false, true);
}

void FreeCameraInput::ReadTwoFingers(const Settings& settings, const Touch& a, const Touch& b) {
    const Vec2 now = b.position - a.position, before = now - (b.delta - a.delta);
    const float yaw = std::atan2(before.x * now.y - before.y * now.x, Dot(before, now)) / kRadians;
    Turn({yaw, PitchOf(a.delta, b.delta) / GetMaxScreenDimension() * settings.touchOrbitMultiplier}, true);
    Move({0, 0, (Length(now) - Length(before)) / GetMaxScreenDimension() * settings.touchZoomMultiplier}, false, false);
}

void FreeCameraInput::Move(Vec3 by, bool speed, bool overGround) {
    // A drag counts however slow it is: at a high frame rate, each frame has less than a pixel of it.
    if (!speed || Dot(by, by) > kLeastSquare) movementInput = by, useDeltaTimeForMovement = speed, glides = overGround;
}

void FreeCameraInput::Turn(Vec2 by, bool orbit) {
    if (Dot(by, by) > kLeastSquare) rotationInput = by, orbits = orbit;
}

void FreeCameraInput::Settings::Describe(Type<Settings>& t) {
    t.Name("VYRGames.RuntimeEditor.FreeCameraInput+Settings");
    t.Field("m_horizonAngleLow", &Settings::horizonAngleLow);
    t.Field("m_horizonAngleHigh", &Settings::horizonAngleHigh);
    t.Field("m_mouseDollySpeed", &Settings::mouseDollySpeed);
    t.Field("m_keyboardMoveSpeed", &Settings::keyboardMoveSpeed);
    t.Field("m_keyboardFastSpeedMultiplier", &Settings::keyboardFastSpeedMultiplier);
    t.Field("m_touchGlideMultiplier", &Settings::touchGlideMultiplier);
    t.Field("m_touchElevationMultiplier", &Settings::touchElevationMultiplier);
    t.Field("m_touchZoomMultiplier", &Settings::touchZoomMultiplier);
    t.Field("m_touchOrbitMultiplier", &Settings::touchOrbitMultiplier);
}

}  // namespace game
