#pragma once

#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "game/framework/ui/input/pointers.h"
#include "game/framework/ui/input/ui_event_utilities.h"

// Questions about mouse, fingers and keys that all tools of the view ask.
namespace game {

using InputConsumption::PointerToken;

// A real finger: the left mouse button also counts as one elsewhere. nullptr: it is not on the screen.
inline const engine::Touch* FindFinger(int id) {
    const engine::Touch* touch = engine::Input::FindTouch(id);
    return touch && !touch->fromMouse ? touch : nullptr;
}
inline bool HasLifted(const engine::Touch& touch) {
    return touch.phase == engine::TouchPhase::Ended || touch.phase == engine::TouchPhase::Cancelled;
}

inline bool IsControlHeld() {
    return engine::Input::Held(engine::Key::LeftCtrl) || engine::Input::Held(engine::Key::RightCtrl);
}
// Whether Control was held when the key was pressed. A quick player may have released it by the end of the frame.
inline bool PressedWithControl(engine::Key key) {
    return engine::Input::Pressed(key) && engine::Has(engine::Input::ModifiersAt(key), engine::Modifiers::Ctrl);
}
inline bool PressedAlone(engine::Key key) { return engine::Input::Pressed(key) && !PressedWithControl(key); }
inline bool IsOverUi(engine::Vec2 screen) { return UIEventUtilities::IsAnyGuiObjectUnderScreenPosition(screen); }

inline engine::Vec2 ScreenSize() { return {float(engine::Screen::Width()), float(engine::Screen::Height())}; }
inline float SmallerScreenSide() { return std::min(ScreenSize().x, ScreenSize().y); }
inline bool IsOnScreen(engine::Vec2 point) { return engine::Rect{0, 0, ScreenSize().x, ScreenSize().y}.Contains(point); }
inline engine::Vec2 ToViewport(engine::Vec2 screen) { return {screen.x / ScreenSize().x, screen.y / ScreenSize().y}; }

constexpr engine::Vec2 Flat(engine::Vec3 point) { return {point.x, point.y}; }
constexpr engine::Vec3 OnCanvas(engine::Vec2 screen) { return {screen.x, screen.y, 0}; }

}  // namespace game
