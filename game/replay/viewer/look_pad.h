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

    void Reset() { _pointers.TakeAll(), _gizmo.Reset(); }

private:
    void OnPadDown(const doc::PointerDown&);
    void OnPadMove(const doc::PointerMove&);
    void OnPadUp(const doc::PointerUp&);
    void OnTap(engine::Vec2);
    ReplayCamera& PrepareLook();
    ReplayCamera& PrepareFree();
    void Pose();

    Desk& _desk;
    Faces& _faces;
    OverlayGizmo& _gizmo;
    doc::Element& _pad;
    Pointers _pointers;
    engine::Vec2 _tapStart, _lastTapPos;
    double _tapStartTime = 0, _lastTap = -10;
    bool _tapMoved = false;
};

}  // namespace game::ReplayEditing
