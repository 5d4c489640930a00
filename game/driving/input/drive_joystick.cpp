#include "game/driving/input/drive_joystick.h"

#include <algorithm>

using namespace engine;
using namespace engine::ui::doc;

namespace game {

void DriveJoystick::Attach(Ptr<Element> newZone, Ptr<Element> newThumb) {
    if (zone != newZone) {
        Unwire();
        zone = std::move(newZone);
        if (zone) {
            listeners = {
                zone->On<PointerDown>([this](PointerDown& e) {
                    pointerId = e.pointer;
                    zone->Capture(e.pointer);
                    Track(e.local);
                    e.Stop();
                }),
                zone->On<PointerMove>([this](PointerMove& e) {
                    if (e.pointer == pointerId && zone->Holds(e.pointer)) Track(e.local);
                }),
                zone->On<PointerUp>([this](PointerUp& e) {
                    if (e.pointer != pointerId) return;
                    Recenter();
                    e.Stop();
                }),
                zone->On<CaptureLost>([this](CaptureLost& e) {
                    if (e.pointer == pointerId) Recenter();
                }),
            };
            if (hiddenExplicit) zone->Class("hidden", hidden);
            else hidden = zone->Has("hidden");
        }
    }
    thumb = std::move(newThumb);
    MoveThumb({});
}

void DriveJoystick::Unwire() {
    Recenter();
    if (zone)
        for (const Listener listener : listeners) zone->Off(listener);
    listeners.clear();
    zone = thumb = nullptr;
}

void DriveJoystick::Hide(bool hide) {
    hidden = hide;
    hiddenExplicit = true;
    if (zone) zone->Class("hidden", hide);
    if (hide) Recenter();
}

void DriveJoystick::Recenter() {
    const int held = std::exchange(pointerId, -1);
    if (held >= 0 && zone && zone->Holds(held)) zone->Release(held);
    AxisX = AxisY = 0;
    MoveThumb({});
}

void DriveJoystick::Track(Vec2 local) {
    const Rect inner = zone->ContentRect();
    const float radius = (HorizontalOnly ? inner.width : std::min(inner.width, inner.height)) / 2;
    if (!(radius > 0)) return;
    Vec2 away = local - Vec2{inner.x + inner.width / 2, inner.y + inner.height / 2};
    if (HorizontalOnly) away.y = 0;
    if (Square || HorizontalOnly) away = {std::clamp(away.x, -radius, radius), std::clamp(away.y, -radius, radius)};
    else if (const float far = engine::Length(away); far > radius) away = away * (radius / far);
    AxisX = std::clamp(away.x / radius, -1.f, 1.f);
    AxisY = std::clamp(-away.y / radius, -1.f, 1.f);
    MoveThumb(away);
}

void DriveJoystick::MoveThumb(Vec2 by) {
    if (thumb) thumb->Inline().Translate(Shift{by.x, by.y});
}

}  // namespace game
