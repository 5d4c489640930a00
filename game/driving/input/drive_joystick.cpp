#include "game/driving/input/drive_joystick.h"

#include <algorithm>

using namespace engine;
using namespace engine::ui::doc;

namespace game {

void DriveJoystick::Attach(Ptr<Element> newZone, Ptr<Element> newThumb) {
    if (zone_ != newZone) {
        Unwire();
        zone_ = std::move(newZone);
        if (zone_) {
            listeners_ = {
                zone_->On<PointerDown>([this](PointerDown& e) {
                    pointerId_ = e.pointer;
                    zone_->Capture(e.pointer);
                    Track(e.local);
                    e.Stop();
                }),
                zone_->On<PointerMove>([this](PointerMove& e) {
                    if (e.pointer == pointerId_ && zone_->Holds(e.pointer)) Track(e.local);
                }),
                zone_->On<PointerUp>([this](PointerUp& e) {
                    if (e.pointer != pointerId_) return;
                    Recenter();
                    e.Stop();
                }),
                zone_->On<CaptureLost>([this](CaptureLost& e) {
                    if (e.pointer == pointerId_) Recenter();
                }),
            };
            if (hiddenExplicit_) zone_->Class("hidden", hidden_);
            else hidden_ = zone_->Has("hidden");
        }
    }
    thumb_ = std::move(newThumb);
    MoveThumb({});
}

void DriveJoystick::Unwire() {
    Recenter();
    if (zone_)
        for (const Listener listener : listeners_) zone_->Off(listener);
    listeners_.clear();
    zone_ = thumb_ = nullptr;
}

void DriveJoystick::Hide(bool hide) {
    hidden_ = hide;
    hiddenExplicit_ = true;
    if (zone_) zone_->Class("hidden", hide);
    if (hide) Recenter();
}

void DriveJoystick::Recenter() {
    const int held = std::exchange(pointerId_, -1);
    if (held >= 0 && zone_ && zone_->Holds(held)) zone_->Release(held);
    axisX = axisY = 0;
    MoveThumb({});
}

void DriveJoystick::Track(Vec2 local) {
    const Rect inner = zone_->ContentRect();
    const float radius = (horizontalOnly ? inner.width : std::min(inner.width, inner.height)) / 2;
    if (!(radius > 0)) return;
    Vec2 away = local - Vec2{inner.x + inner.width / 2, inner.y + inner.height / 2};
    if (horizontalOnly) away.y = 0;
    if (square || horizontalOnly) away = {std::clamp(away.x, -radius, radius), std::clamp(away.y, -radius, radius)};
    else if (const float far = engine::Length(away); far > radius) away = away * (radius / far);
    axisX = std::clamp(away.x / radius, -1.f, 1.f);
    axisY = std::clamp(-away.y / radius, -1.f, 1.f);
    MoveThumb(away);
}

void DriveJoystick::MoveThumb(Vec2 by) {
    if (thumb_) thumb_->Inline().Translate(Shift{by.x, by.y});
}

}  // namespace game
