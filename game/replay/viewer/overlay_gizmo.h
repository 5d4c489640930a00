#pragma once

#include "engine/core/shapes.h"
#include "game/replay/viewer/desk.h"
#include "game/replay/viewer/pointers.h"

namespace game::ReplayEditing {

class Sheet;

// Graphics are grabbed on the picture itself: dragged with a pull to the middle and the thirds, sized and turned by their
// corner or with two fingers. The look pad hands on its pointers.
class OverlayGizmo {
public:
    OverlayGizmo(Desk&, Sheet&);
    OverlayGizmo(const OverlayGizmo&) = delete;

    void UpdateOverlayFrame();  // call it in each frame

    bool TakePress(const doc::PointerDown&);  // false: there is nothing to grab
    bool Dragging() const { return pointers_.Count() > 0; }
    void DragOverlay(const doc::PointerMove&);
    void EndOverlayPointer(int pointer);
    void Reset() { pointers_.TakeAll(), overlayBefore_.reset(); }

private:
    enum class OverlayDrag { Move, Handle, Pinch };

    std::optional<engine::Rect> FrameRect() const;                       // the picture's place in the panel
    std::optional<engine::Rect> ShownPlace(const ReplayOverlay&) const;  // in the panel; nothing: it isn't drawn yet
    engine::Vec2 OverlayCentre(const ReplayOverlay&) const;
    engine::Vec2 BaseHalf(const ReplayOverlay&) const;
    engine::Vec2 GizmoHalf(const ReplayOverlay& overlay) const { return BaseHalf(overlay) * std::max(overlay.scale, 0.05f); }
    bool OverlayContains(const ReplayOverlay&, engine::Vec2 point, float margin) const;
    bool BeginOverlayDrag(const doc::PointerDown&);
    bool SelectOverlayAt(engine::Vec2);
    void GrabOverlay(OverlayDrag);
    float SnapAxis(float value, const char* axis) const;

    Desk& desk_;
    Sheet& sheet_;
    doc::Element &frame_, &gizmo_;
    engine::Rect frameRect_;
    Pointers pointers_;
    std::optional<ReplayEdit> overlayBefore_;

    OverlayDrag overlayDrag_ = OverlayDrag::Move;
    engine::Vec2 grabPointer_, grabAcross_, grabPosition_;
    float grabScale_ = 1, grabRotation_ = 0;
};

}  // namespace game::ReplayEditing
