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

    void UpdateOverlayFrame();  // in each frame

    bool TakePress(const doc::PointerDown&);  // false: there is nothing to grab
    bool Dragging() const { return _pointers.Count() > 0; }
    void DragOverlay(const doc::PointerMove&);
    void EndOverlayPointer(int pointer);
    void Reset() { _pointers.TakeAll(), _overlayBefore.reset(); }

private:
    enum class OverlayDrag { Move, Handle, Pinch };

    std::optional<engine::Rect> FrameRect() const;  // the picture, in the panel
    engine::Vec2 OverlayCentre(const ReplayOverlay&) const;
    engine::Vec2 BaseHalf(const ReplayOverlay&) const;
    engine::Vec2 GizmoHalf(const ReplayOverlay& overlay) const { return BaseHalf(overlay) * std::max(overlay.Scale, 0.05f); }
    bool OverlayContains(const ReplayOverlay&, engine::Vec2 point, float margin) const;
    bool BeginOverlayDrag(const doc::PointerDown&);
    bool SelectOverlayAt(engine::Vec2);
    void GrabOverlay(OverlayDrag);
    float SnapAxis(float value, const char* axis) const;

    Desk& _desk;
    Sheet& _sheet;
    doc::Element &_frame, &_gizmo;
    engine::Rect _frameRect;
    Pointers _pointers;
    std::optional<ReplayEdit> _overlayBefore;

    OverlayDrag _overlayDrag = OverlayDrag::Move;
    engine::Vec2 _grabPointer, _grabAcross, _grabPosition;
    float _grabScale = 1, _grabRotation = 0;
};

}  // namespace game::ReplayEditing
