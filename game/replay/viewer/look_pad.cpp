#include "game/replay/viewer/look_pad.h"

#include "engine/core/time.h"
#include "game/replay/director/replay_camera.h"

using namespace engine;

namespace game::ReplayEditing {

using enum ReplayCameraMode;

static constexpr float TapSlop = 12, DoubleTapSlop = 36, SwipeDown = 80, WheelZoom = 10;
static constexpr double TapTime = 0.3, DoubleTap = 0.35;

LookPad::LookPad(Desk& desk, Faces& faces, OverlayGizmo& gizmo)
    : _desk(desk), _faces(faces), _gizmo(gizmo), _pad(desk.Get("look-pad")) {
    desk.On<doc::PointerDown>(_pad, [this](doc::PointerDown& e) { OnPadDown(e); });
    desk.On<doc::PointerMove>(_pad, [this](doc::PointerMove& e) { OnPadMove(e); });
    desk.On<doc::PointerUp>(_pad, [this](doc::PointerUp& e) { OnPadUp(e); });
    desk.On<doc::CaptureLost>(
        _pad, [this](doc::CaptureLost& e) { _pointers.Remove(e.pointer), _gizmo.EndOverlayPointer(e.pointer); });
    desk.On<doc::Wheel>(_pad, [this](doc::Wheel& e) { PrepareLook().Zoom(-WheelZoom * e.turn.y); });
}

void LookPad::OnPadDown(const doc::PointerDown& press) {
    _desk.Get("cam-menu").Class("hidden");
    _pad.Capture(press.pointer);
    if (!_faces.Zoomed() && _gizmo.TakePress(press)) return;
    _pointers.Add(press.pointer, press.at);
    _tapMoved = _pointers.Count() > 1;
    if (!_tapMoved) _tapStart = press.at, _tapStartTime = Time::Unscaled();
}

void LookPad::OnPadMove(const doc::PointerMove& move) {
    if (_gizmo.Dragging()) return _gizmo.DragOverlay(move);
    Vec2* const known = _pointers.Find(move.pointer);
    if (!known) return;
    _tapMoved |= Distance(move.at, _tapStart) > TapSlop;
    if (_faces.Zoomed() || !_tapMoved) return;  // a tap that trembles must not take the camera from the director

    const Vec2 centre = _pointers.Centroid();
    const float spread = Length(_pointers.Across()) / 2;
    *known = move.at;
    const Vec2 delta = (_pointers.Centroid() - centre) * Vec2{1, -1};
    if (_pointers.Count() == 1 && !(move.held & 2)) return PrepareLook().Look(delta.x, delta.y);
    PrepareFree().Pan(delta.x, delta.y);
    Desk::Camera().Zoom(Length(_pointers.Across()) / 2 - spread);
}

void LookPad::OnPadUp(const doc::PointerUp& release) {
    const bool alone = _pointers.Count() == 1 && _pointers.Find(release.pointer);
    _pad.Release(release.pointer);
    if (!alone) return;
    const Vec2 way = release.at - _tapStart;
    if (_faces.Zoomed() && way.y > SwipeDown && way.y > std::abs(way.x)) _faces.SetZoomed(false);
    else if (!_tapMoved && Time::Unscaled() - _tapStartTime < TapTime) OnTap(release.at);
}

void LookPad::OnTap(Vec2 at) {
    _faces.ToggleControls();
    if (_faces.Zoomed() || !_desk.Editing() || !_desk.Get("stage").World().Contains(at)) return;
    const bool second = Time::Unscaled() - _lastTap < DoubleTap && Distance(at, _lastTapPos) < DoubleTapSlop;
    _lastTap = second ? -10 : Time::Unscaled();
    _lastTapPos = at;
    if (second) _faces.SetZoomed(true);
}

// ---- The camera, in a mode in which it can be steered

ReplayCamera& LookPad::PrepareLook() {
    ReplayCamera& camera = Desk::Camera();
    if (camera.Mode == Keyframed) Pose();
    else if (camera.Mode != Orbit && camera.Mode != Free) camera.EnterOrbit();
    return camera;
}

ReplayCamera& LookPad::PrepareFree() {
    ReplayCamera& camera = Desk::Camera();
    if (camera.Mode == Keyframed) Pose();
    else if (camera.Mode != Free) camera.EnterFree();
    return camera;
}

void LookPad::Pose() {
    if (Desk::LeaveTeaser()) return;
    Desk::Player().Playing = false;
    if (Desk::Camera().Posing()) return;
    _desk.poseBefore = Desk::Edit();
    Desk::Camera().BeginPose(EditItem::Of(Desk::Edit(), KeyNear(Desk::Edit(), Desk::Playhead(), KeyGap)).index);
}

}  // namespace game::ReplayEditing
