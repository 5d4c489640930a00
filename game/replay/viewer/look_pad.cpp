#include "game/replay/viewer/look_pad.h"

#include "engine/core/time.h"
#include "game/replay/director/replay_camera.h"

using namespace engine;

namespace game::ReplayEditing {

using enum ReplayCameraMode;

static constexpr float TapSlop = 12, DoubleTapSlop = 36, SwipeDown = 80, WheelZoom = 10;
static constexpr double TapTime = 0.3, DoubleTap = 0.35;

LookPad::LookPad(Desk& desk, Faces& faces, OverlayGizmo& gizmo)
    : desk_(desk), faces_(faces), gizmo_(gizmo), pad_(desk.Get("look-pad")) {
    desk.On<doc::PointerDown>(pad_, [this](doc::PointerDown& e) { OnPadDown(e); });
    desk.On<doc::PointerMove>(pad_, [this](doc::PointerMove& e) { OnPadMove(e); });
    desk.On<doc::PointerUp>(pad_, [this](doc::PointerUp& e) { OnPadUp(e); });
    desk.On<doc::CaptureLost>(
        pad_, [this](doc::CaptureLost& e) { pointers_.Remove(e.pointer), gizmo_.EndOverlayPointer(e.pointer); });
    desk.On<doc::Wheel>(pad_, [this](doc::Wheel& e) { PrepareLook().Zoom(-WheelZoom * e.turn.y); });
}

void LookPad::OnPadDown(const doc::PointerDown& press) {
    desk_.Get("cam-menu").Class("hidden");
    pad_.Capture(press.pointer);
    if (!faces_.Zoomed() && gizmo_.TakePress(press)) return;
    pointers_.Add(press.pointer, press.at);
    tapMoved_ = pointers_.Count() > 1;
    if (!tapMoved_) tapStart_ = press.at, tapStartTime_ = Time::Unscaled();
}

void LookPad::OnPadMove(const doc::PointerMove& move) {
    if (gizmo_.Dragging()) return gizmo_.DragOverlay(move);
    Vec2* const known = pointers_.Find(move.pointer);
    if (!known) return;
    tapMoved_ |= Distance(move.at, tapStart_) > TapSlop;
    if (faces_.Zoomed() || !tapMoved_) return;  // the camera belongs to the director until the finger has clearly moved

    const Vec2 centre = pointers_.Centroid();
    const float spread = Length(pointers_.Across()) / 2;
    *known = move.at;
    const Vec2 delta = (pointers_.Centroid() - centre) * Vec2{1, -1};
    if (pointers_.Count() == 1 && !(move.held & 2)) return PrepareLook().Look(delta.x, delta.y);
    PrepareFree().Pan(delta.x, delta.y);
    Desk::Camera().Zoom(Length(pointers_.Across()) / 2 - spread);
}

void LookPad::OnPadUp(const doc::PointerUp& release) {
    const bool alone = pointers_.Count() == 1 && pointers_.Find(release.pointer);
    pad_.Release(release.pointer);
    if (!alone) return;
    const Vec2 way = release.at - tapStart_;
    if (faces_.Zoomed() && way.y > SwipeDown && way.y > std::abs(way.x)) faces_.SetZoomed(false);
    else if (!tapMoved_ && Time::Unscaled() - tapStartTime_ < TapTime) OnTap(release.at);
}

void LookPad::OnTap(Vec2 at) {
    faces_.ToggleControls();
    if (faces_.Zoomed() || !desk_.Editing() || !desk_.Get("stage").World().Contains(at)) return;
    const bool second = Time::Unscaled() - lastTap_ < DoubleTap && Distance(at, lastTapPos_) < DoubleTapSlop;
    lastTap_ = second ? -10 : Time::Unscaled();
    lastTapPos_ = at;
    if (second) faces_.SetZoomed(true);
}

// ---- The camera, in a mode in which it can be steered

ReplayCamera& LookPad::PrepareLook() {
    ReplayCamera& camera = Desk::Camera();
    if (camera.mode == Keyframed) Pose();
    else if (camera.mode != Orbit && camera.mode != Free) camera.EnterOrbit();
    return camera;
}

ReplayCamera& LookPad::PrepareFree() {
    ReplayCamera& camera = Desk::Camera();
    if (camera.mode == Keyframed) Pose();
    else if (camera.mode != Free) camera.EnterFree();
    return camera;
}

void LookPad::Pose() {
    if (Desk::LeaveTeaser()) return;
    Desk::Player().playing = false;
    if (Desk::Camera().Posing()) return;
    desk_.poseBefore = Desk::Edit();
    Desk::Camera().BeginPose(EditItem::Of(Desk::Edit(), KeyNear(Desk::Edit(), Desk::Playhead(), KeyGap)).index);
}

}  // namespace game::ReplayEditing
