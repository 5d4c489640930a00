#include "game/replay/viewer/overlay_gizmo.h"

#include <fmt/format.h>

#include "engine/render/camera.h"
#include "engine/ui/doc/document.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/overlay/overlay_layer.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

constexpr float GizmoRadius = 140, OverlayReferenceHeight = 1080, HandleGrab = 44, OverlayGrab = 40;
constexpr float SnapDistance = 0.015f, RotationSnap = 4, MinOverlayScale = 0.2f, MaxOverlayScale = 4;
constexpr std::pair<float, const char*> SnapLines[] = {{0.5f, "centre"}, {1 / 3.f, "third1"}, {2 / 3.f, "third2"}};

// Since y goes down here, positive angles turn clockwise.
Vec2 RotateBy(Vec2 v, float degrees) {
    const float cos = std::cos(degrees * kRadians), sin = std::sin(degrees * kRadians);
    return {v.x * cos - v.y * sin, v.x * sin + v.y * cos};
}
float Heading(Vec2 v) { return std::atan2(v.y, v.x) / kRadians; }

// Changes size and turn as much as the arrow `to` differs from the arrow `from`.
void Stretch(ReplayOverlay& overlay, float scale, float rotation, Vec2 from, Vec2 to) {
    if (Length(from) > 1) overlay.scale = std::clamp(scale * Length(to) / Length(from), MinOverlayScale, MaxOverlayScale);
    const float turned = DeltaAngle(0, rotation + Heading(to) - Heading(from));
    overlay.rotation = std::abs(turned) < RotationSnap ? 0 : turned;
}

bool ShowsNow(const ReplayOverlay& overlay) { return Range{overlay.start, overlay.end}.Holds(Desk::Playhead()); }

}  // namespace

OverlayGizmo::OverlayGizmo(Desk& desk, Sheet& sheet)
    : desk_(desk), sheet_(sheet), frame_(desk.Get("overlay-frame")), gizmo_(desk.Get("gizmo")) {}

// ---- Places on the screen

std::optional<Rect> OverlayGizmo::FrameRect() const {
    const RectInt pixels = Desk::Camera().Camera()->PixelPart();
    const doc::Panel* const panel = frame_.OnPanel();
    if (!panel || !desk_.Editing() || pixels.width <= 0 || pixels.height <= 0) return {};
    const Vec2 corner = panel->FromScreen({float(pixels.x), float(pixels.y + pixels.height)});
    return Rect{corner.x, corner.y, pixels.width / panel->PixelsPerUnit(), pixels.height / panel->PixelsPerUnit()};
}

std::optional<Rect> OverlayGizmo::ShownPlace(const ReplayOverlay& overlay) const {
    const ReplayCompositor* const compositor = Desk::Camera().Compositor();
    const ReplayOverlayLayer* const layer = compositor ? compositor->OverlayLayer() : nullptr;
    if (!layer || overlay.kind == ReplayOverlayKind::Board) return {};
    const std::optional<Rect> place = layer->PlaceOf(int(&overlay - Desk::Edit().overlays.data()));
    if (!place) return {};
    const float unit = frameRect_.height / OverlayReferenceHeight;
    return Rect{frameRect_.x + place->x * unit, frameRect_.y + place->y * unit, place->width * unit, place->height * unit};
}

Vec2 OverlayGizmo::OverlayCentre(const ReplayOverlay& overlay) const {
    if (const auto place = ShownPlace(overlay)) return {place->x + place->width / 2, place->y + place->height / 2};
    return Vec2{frameRect_.x, frameRect_.y} + overlay.position * Vec2{frameRect_.width, frameRect_.height};
}

Vec2 OverlayGizmo::BaseHalf(const ReplayOverlay& overlay) const {
    if (overlay.kind == ReplayOverlayKind::Board) return Vec2{frameRect_.width, frameRect_.height} / 2;
    if (const auto place = ShownPlace(overlay))
        return Vec2{place->width, place->height} / (2 * std::max(overlay.scale, 0.05f));
    return Vec2::One() * (frameRect_.height * GizmoRadius / OverlayReferenceHeight);
}

bool OverlayGizmo::OverlayContains(const ReplayOverlay& overlay, Vec2 point, float margin) const {
    const Vec2 local = RotateBy(point - OverlayCentre(overlay), -overlay.rotation), half = GizmoHalf(overlay);
    return std::abs(local.x) <= half.x + margin && std::abs(local.y) <= half.y + margin;
}

void OverlayGizmo::UpdateOverlayFrame() {
    static const doc::Word kOff = "is-off";
    const auto* const overlay = desk_.Selected<ReplayOverlay>();
    const std::optional<Rect> frame = overlay ? FrameRect() : std::nullopt;
    if (!frame) return;
    frameRect_ = *frame;
    frame_.Inline().Left(frame->x).Top(frame->y).Width(frame->width).Height(frame->height);
    const Vec2 size = 2 * GizmoHalf(*overlay), at = OverlayCentre(*overlay) - Vec2{frame->x, frame->y};
    gizmo_.Inline().Left(at.x).Top(at.y).Width(size.x).Height(size.y).Rotate(overlay->rotation);
    gizmo_.Class(kOff, !ShowsNow(*overlay));
}

// ---- Grabbing

bool OverlayGizmo::TakePress(const doc::PointerDown& press) {
    if (Dragging()) {
        if (pointers_.Count() == 1) pointers_.Add(press.pointer, press.at), GrabOverlay(OverlayDrag::Pinch);
        return true;
    }
    const std::optional<Rect> frame = FrameRect();
    if (!frame) return false;
    frameRect_ = *frame;
    return BeginOverlayDrag(press) || (SelectOverlayAt(press.at) && BeginOverlayDrag(press));
}

bool OverlayGizmo::SelectOverlayAt(Vec2 point) {
    const ReplayOverlay* top = nullptr;
    for (const ReplayOverlay& overlay : Desk::Edit().overlays)
        if (ShowsNow(overlay) && OverlayContains(overlay, point, 0) && (!top || overlay.layer >= top->layer)) top = &overlay;
    if (!top) return false;
    desk_.Select(EditItem::Of(Desk::Edit(), top));
    sheet_.Inspect();
    return true;
}

bool OverlayGizmo::BeginOverlayDrag(const doc::PointerDown& press) {
    const auto* const overlay = desk_.Selected<ReplayOverlay>();
    if (!overlay) return false;
    // The handle can be grabbed from afar, but on a small graphic only from half as far, or it would cover all of it.
    const Vec2 handle = OverlayCentre(*overlay) + RotateBy(GizmoHalf(*overlay), overlay->rotation);
    const bool onHandle = Distance(press.at, handle) <= std::min(HandleGrab, Length(GizmoHalf(*overlay)) / 2);
    if (!onHandle && !OverlayContains(*overlay, press.at, OverlayGrab)) return false;
    Desk::Player().playing = false;
    sheet_.CommitSheetEdit();
    overlayBefore_ = Desk::Edit();
    pointers_.Add(press.pointer, press.at);
    GrabOverlay(onHandle ? OverlayDrag::Handle : OverlayDrag::Move);
    return true;
}

void OverlayGizmo::GrabOverlay(OverlayDrag drag) {
    overlayDrag_ = drag;
    grabPointer_ = pointers_.Last();
    grabAcross_ = pointers_.Across();
    if (const auto* overlay = desk_.Selected<ReplayOverlay>())
        grabPosition_ = overlay->position, grabScale_ = overlay->scale, grabRotation_ = overlay->rotation;
}

void OverlayGizmo::DragOverlay(const doc::PointerMove& move) {
    Vec2* const known = pointers_.Find(move.pointer);
    auto* const overlay = desk_.Selected<ReplayOverlay>();
    if (!known || !overlay || *known == move.at) return;
    *known = move.at;
    if (overlayDrag_ == OverlayDrag::Pinch)
        return Stretch(*overlay, grabScale_, grabRotation_, grabAcross_, pointers_.Across());
    if (overlayDrag_ == OverlayDrag::Handle)
        return Stretch(*overlay, 1, 0, BaseHalf(*overlay), move.at - OverlayCentre(*overlay));
    const Vec2 place = grabPosition_ + (move.at - grabPointer_) * Vec2{1 / frameRect_.width, 1 / frameRect_.height};
    overlay->position = {SnapAxis(Clamp01(place.x), "x"), SnapAxis(Clamp01(place.y), "y")};
}

float OverlayGizmo::SnapAxis(float value, const char* axis) const {
    for (const auto& [line, name] : SnapLines) {
        const bool near = std::abs(value - line) < SnapDistance;
        frame_.Class(fmt::format("snap-{}-{}", axis, name), near);
        if (near) value = line;
    }
    return value;
}

void OverlayGizmo::EndOverlayPointer(int pointer) {
    if (!pointers_.Remove(pointer)) return;
    if (Dragging()) return GrabOverlay(OverlayDrag::Move);
    for (const char* axis : {"x", "y"}) SnapAxis(0, axis);  // hides the lines to which it snapped
    desk_.CommitUndo(overlayBefore_);
}

}  // namespace game::ReplayEditing
