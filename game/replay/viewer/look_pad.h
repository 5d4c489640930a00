#pragma once

#include "game/replay/viewer/faces.h"
#include "game/replay/viewer/overlay_gizmo.h"

namespace game::ReplayEditing {

// Gestures on the picture. One finger looks around, two or the right button move the camera, the wheel zooms; on a camera
// path they pose the key at the playhead. A tap shows or hides the controls, and two on the stage fill the screen.
class LookPad {
public:
    LookPad(Desk&, Faces&, OverlayGizmo&);
    LookPad(const LookPad&) = delete;

    void Reset() { pointers_.TakeAll(), gizmo_.Reset(); }

private:
    void OnPadDown(const doc::PointerDown&);
    void OnPadMove(const doc::PointerMove&);
    void OnPadUp(const doc::PointerUp&);
    void OnTap(engine::Vec2);
    ReplayCamera& PrepareLook();
    ReplayCamera& PrepareFree();
    void Pose();

    Desk& desk_;
    Faces& faces_;
    OverlayGizmo& gizmo_;
    doc::Element& pad_;
    Pointers pointers_;
    engine::Vec2 tapStart_, lastTapPos_;
    double tapStartTime_ = 0, lastTap_ = -10;
    bool tapMoved_ = false;
};

}  // namespace game::ReplayEditing
