#include "game/replay/viewer/faces.h"

#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/ui/doc/document.h"
#include "game/replay/director/replay_camera.h"

using namespace engine;

namespace game::ReplayEditing {

static const doc::Word kHidden = "hidden", kIdle = "is-idle";

Faces::Faces(Desk& desk)
    : _desk(desk),
      _chrome(desk.Get("chrome")),
      _zoomHud(desk.Get("zoom-hud")),
      _stage(desk.Get("stage")),
      _camMenu(desk.Get("cam-menu")) {
    desk.OnClick("edit-btn", [this] { ToggleEditing(); });
    desk.OnClick("fullscreen-btn", [this] { SetZoomed(true); });
    desk.OnClick("zoom-exit-btn", [this] { SetZoomed(false); });
    desk.OnClick("hide-btn", [this] { _chrome.Class(kHidden); });

    // What has faded does not act: the first press only brings it back.
    const auto onIdleDown = [this](doc::ElementEvent& event) {
        if (_desk.root.Has(kIdle)) event.Stop();
        Wake();
    };
    for (doc::Element* controls : {&_chrome, &_zoomHud}) {
        desk.On<doc::PointerDown>(*controls, onIdleDown, doc::Phase::Down);
        desk.On<doc::Submit>(*controls, onIdleDown, doc::Phase::Down);
        desk.On<doc::Step>(*controls, onIdleDown, doc::Phase::Down);
    }
    desk.On<doc::PointerMove>(
        desk.root, [this](doc::PointerMove& move) { !move.held&& move.delta != Vec2() ? Wake() : void(); },
        doc::Phase::Down);

    desk.root.On<doc::GeometryChanged>([&root = desk.root](doc::GeometryChanged& change) {
        root.Class("is-portrait", change.now.width < change.now.height);
        root.Class("is-short", change.now.height < 700);
    });
}

void Faces::BeginWatching() {
    _zoomed = false;
    _rectTo = {};
    _desk.root.Class("is-zoomed", false);
    _desk.root.Class("is-editing", false);
    _chrome.Class(kHidden, false);
    Wake();
}

void Faces::ToggleEditing() {
    SetZoomed(false);
    _desk.root.Class("is-editing", !_desk.Editing());
    Wake();
    Changed.Raise();
}

void Faces::SetZoomed(bool zoomed) {
    if (zoomed == _zoomed || !_desk.Editing()) return;
    _zoomed = zoomed;
    _animateRect = true;
    _camMenu.Class(kHidden);
    _desk.root.Class("is-zoomed", zoomed);
    _desk.Get(zoomed ? "zoom-play-btn" : "play-btn").Focus();
    Wake();
    Changed.Raise();
}

void Faces::Update() {
    if (_zoomed || !_desk.Editing()) UpdateIdle();
    UpdatePreviewRect();
    UpdateSafeArea();
}

// ---- Fading

void Faces::Wake() {
    _idle = 0;
    _desk.root.Class(kIdle, false);
}

void Faces::UpdateIdle() {
    if (!Desk::Player().Playing || !_camMenu.Has(kHidden)) return Wake();
    if ((_idle += Time::UnscaledDelta()) >= IdleHide) _desk.root.Class(kIdle);
}

void Faces::ToggleControls() {
    if (_chrome.Has(kHidden)) return _chrome.Class(kHidden, false), Wake();
    if (_desk.Editing() && !_zoomed) return;
    _desk.root.Has(kIdle) || !Desk::Player().Playing ? Wake() : _desk.root.Class(kIdle);
}

// ---- Where the picture is

Rect Faces::PreviewTarget() const {
    const Rect stage = _stage.World();
    const doc::Panel* const panel = _stage.OnPanel();
    if (_zoomed || !_desk.Editing() || _chrome.Has(kHidden) || !panel || !(stage.width > 0 && stage.height > 0))
        return {0, 0, float(Screen::Width()), float(Screen::Height())};
    const Vec2 corner = panel->ToScreen({stage.x, stage.y + stage.height});
    return {corner.x, corner.y, stage.width * panel->PixelsPerUnit(), stage.height * panel->PixelsPerUnit()};
}

void Faces::UpdatePreviewRect() {
    if (const Rect target = PreviewTarget(); target != _rectTo) {
        _rectFrom = _rect, _rectTo = target;
        _rectBlend = std::exchange(_animateRect, false) ? 0 : 1;
    }
    _rectBlend = std::min(1.f, _rectBlend + Time::UnscaledDelta() / ZoomTransition);
    const float share = _rectBlend * _rectBlend * (3 - 2 * _rectBlend);
    for (float Rect::* side : {&Rect::x, &Rect::y, &Rect::width, &Rect::height})
        _rect.*side = Lerp(_rectFrom.*side, _rectTo.*side, share);
    Desk::Camera().PreviewRect = _rect;
}

void Faces::UpdateSafeArea() {
    const doc::Panel* const panel = _chrome.OnPanel();
    const Rect safe = Screen::SafeArea();
    if (!panel || std::exchange(_shownSafe, safe) == safe) return;
    const float units = 1 / panel->PixelsPerUnit();
    for (doc::Element* controls : {&_chrome, &_zoomHud})
        controls->Inline()
            .PaddingLeft(safe.x * units)
            .PaddingBottom(safe.y * units)
            .PaddingRight((Screen::Width() - safe.x - safe.width) * units)
            .PaddingTop((Screen::Height() - safe.y - safe.height) * units);
}

}  // namespace game::ReplayEditing
