#include "game/replay/viewer/overlay_gizmo.h"

#include <fmt/format.h>

#include "engine/render/camera.h"
#include "engine/ui/doc/document.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

constexpr float GizmoRadius = 140, OverlayReferenceHeight = 1080, HandleGrab = 44, OverlayGrab = 40;
constexpr float SnapDistance = 0.015f, RotationSnap = 4, MinOverlayScale = 0.2f, MaxOverlayScale = 4;
constexpr std::pair<float, const char*> SnapLines[] = {{0.5f, "centre"}, {1 / 3.f, "third1"}, {2 / 3.f, "third2"}};

// With y down, positive degrees turn clockwise.
Vec2 RotateBy(Vec2 v, float degrees) {
    const float cos = std::cos(degrees * kRadians), sin = std::sin(degrees * kRadians);
    return {v.x * cos - v.y * sin, v.x * sin + v.y * cos};
}
float Heading(Vec2 v) { return std::atan2(v.y, v.x) / kRadians; }

// Sizes and turns it as one arrow has become another.
void Stretch(ReplayOverlay& overlay, float scale, float rotation, Vec2 from, Vec2 to) {
    if (Length(from) > 1) overlay.Scale = std::clamp(scale * Length(to) / Length(from), MinOverlayScale, MaxOverlayScale);
    const float turned = DeltaAngle(0, rotation + Heading(to) - Heading(from));
    overlay.Rotation = std::abs(turned) < RotationSnap ? 0 : turned;
}

bool ShowsNow(const ReplayOverlay& overlay) { return Range{overlay.Start, overlay.End}.Holds(Desk::Playhead()); }

}  // namespace

OverlayGizmo::OverlayGizmo(Desk& desk, Sheet& sheet)
    : _desk(desk), _sheet(sheet), _frame(desk.Get("overlay-frame")), _gizmo(desk.Get("gizmo")) {}

// ---- Where things are

std::optional<Rect> OverlayGizmo::FrameRect() const {
    const RectInt pixels = Desk::Camera().Camera()->PixelPart();
    const doc::Panel* const panel = _frame.OnPanel();
    if (!panel || !_desk.Editing() || pixels.width <= 0 || pixels.height <= 0) return {};
    const Vec2 corner = panel->FromScreen({float(pixels.x), float(pixels.y + pixels.height)});
    return Rect{corner.x, corner.y, pixels.width / panel->PixelsPerUnit(), pixels.height / panel->PixelsPerUnit()};
}

Vec2 OverlayGizmo::OverlayCentre(const ReplayOverlay& overlay) const {
    return Vec2{_frameRect.x, _frameRect.y} + overlay.Position * Vec2{_frameRect.width, _frameRect.height};
}

Vec2 OverlayGizmo::BaseHalf(const ReplayOverlay& overlay) const {
    if (overlay.Kind == ReplayOverlayKind::Board) return Vec2{_frameRect.width, _frameRect.height} / 2;
    return Vec2::One() * (_frameRect.height * GizmoRadius / OverlayReferenceHeight);
}

bool OverlayGizmo::OverlayContains(const ReplayOverlay& overlay, Vec2 point, float margin) const {
    const Vec2 local = RotateBy(point - OverlayCentre(overlay), -overlay.Rotation), half = GizmoHalf(overlay);
    return std::abs(local.x) <= half.x + margin && std::abs(local.y) <= half.y + margin;
}

void OverlayGizmo::UpdateOverlayFrame() {
    static const doc::Word kOff = "is-off";
    const auto* const overlay = _desk.Selected<ReplayOverlay>();
    const std::optional<Rect> frame = overlay ? FrameRect() : std::nullopt;
    if (!frame) return;
    _frameRect = *frame;
    _frame.Inline().Left(frame->x).Top(frame->y).Width(frame->width).Height(frame->height);
    const Vec2 size = 2 * GizmoHalf(*overlay), at = 100 * overlay->Position;
    _gizmo.Inline().Left(doc::Percent(at.x)).Top(doc::Percent(at.y)).Width(size.x).Height(size.y).Rotate(overlay->Rotation);
    _gizmo.Class(kOff, !ShowsNow(*overlay));
}

// ---- Grabbing

bool OverlayGizmo::TakePress(const doc::PointerDown& press) {
    if (Dragging()) {
        if (_pointers.Count() == 1) _pointers.Add(press.pointer, press.at), GrabOverlay(OverlayDrag::Pinch);
        return true;
    }
    const std::optional<Rect> frame = FrameRect();
    if (!frame) return false;
    _frameRect = *frame;
    return BeginOverlayDrag(press) || (SelectOverlayAt(press.at) && BeginOverlayDrag(press));
}

bool OverlayGizmo::SelectOverlayAt(Vec2 point) {
    const ReplayOverlay* top = nullptr;
    for (const ReplayOverlay& overlay : Desk::Edit().Overlays)
        if (ShowsNow(overlay) && OverlayContains(overlay, point, 0) && (!top || overlay.Layer >= top->Layer)) top = &overlay;
    if (!top) return false;
    _desk.Select(EditItem::Of(Desk::Edit(), top));
    _sheet.Inspect();
    return true;
}

bool OverlayGizmo::BeginOverlayDrag(const doc::PointerDown& press) {
    const auto* const overlay = _desk.Selected<ReplayOverlay>();
    if (!overlay) return false;
    // On a small picture the handle's reach would cover all of it.
    const Vec2 handle = OverlayCentre(*overlay) + RotateBy(GizmoHalf(*overlay), overlay->Rotation);
    const bool onHandle = Distance(press.at, handle) <= std::min(HandleGrab, Length(GizmoHalf(*overlay)) / 2);
    if (!onHandle && !OverlayContains(*overlay, press.at, OverlayGrab)) return false;
    Desk::Player().Playing = false;
    _sheet.CommitSheetEdit();
    _overlayBefore = Desk::Edit();
    _pointers.Add(press.pointer, press.at);
    GrabOverlay(onHandle ? OverlayDrag::Handle : OverlayDrag::Move);
    return true;
}

void OverlayGizmo::GrabOverlay(OverlayDrag drag) {
    _overlayDrag = drag;
    _grabPointer = _pointers.Last();
    _grabAcross = _pointers.Across();
    if (const auto* overlay = _desk.Selected<ReplayOverlay>())
        _grabPosition = overlay->Position, _grabScale = overlay->Scale, _grabRotation = overlay->Rotation;
}

void OverlayGizmo::DragOverlay(const doc::PointerMove& move) {
    Vec2* const known = _pointers.Find(move.pointer);
    auto* const overlay = _desk.Selected<ReplayOverlay>();
    if (!known || !overlay || *known == move.at) return;
    *known = move.at;
    if (_overlayDrag == OverlayDrag::Pinch)
        return Stretch(*overlay, _grabScale, _grabRotation, _grabAcross, _pointers.Across());
    if (_overlayDrag == OverlayDrag::Handle)
        return Stretch(*overlay, 1, 0, BaseHalf(*overlay), move.at - OverlayCentre(*overlay));
    const Vec2 place = _grabPosition + (move.at - _grabPointer) * Vec2{1 / _frameRect.width, 1 / _frameRect.height};
    overlay->Position = {SnapAxis(Clamp01(place.x), "x"), SnapAxis(Clamp01(place.y), "y")};
}

float OverlayGizmo::SnapAxis(float value, const char* axis) const {
    for (const auto& [line, name] : SnapLines) {
        const bool near = std::abs(value - line) < SnapDistance;
        _frame.Class(fmt::format("snap-{}-{}", axis, name), near);
        if (near) value = line;
    }
    return value;
}

void OverlayGizmo::EndOverlayPointer(int pointer) {
    if (!_pointers.Remove(pointer)) return;
    if (Dragging()) return GrabOverlay(OverlayDrag::Move);
    for (const char* axis : {"x", "y"}) SnapAxis(0, axis);  // no line is shown any more
    _desk.CommitUndo(_overlayBefore);
}

}  // namespace game::ReplayEditing
