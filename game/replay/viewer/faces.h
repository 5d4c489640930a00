#pragma once

#include "engine/core/event.h"
#include "engine/core/shapes.h"
#include "game/replay/viewer/desk.h"

namespace game::ReplayEditing {

// How the viewer shares the screen with the picture. Watching: all of it, under controls that fade when nobody touches
// them. Editing: a stage above the timeline. Zoomed, from editing: all of it again, with one thin bar.
class Faces {
public:
    static constexpr float IdleHide = 2.5f, ZoomTransition = 0.25f;  // seconds

    explicit Faces(Desk&);
    Faces(const Faces&) = delete;

    void BeginWatching();
    void Update();  // in each frame. Tells the camera where to draw

    void ToggleEditing();
    bool Zoomed() const { return zoomed_; }
    void SetZoomed(bool);     // only possible while editing
    engine::Event<> changed;  // raised by ToggleEditing and SetZoomed

    bool CloseCameras();  // closes the list of cameras. False: it was not open

    void Wake();
    void ToggleControls();  // does what a tap on the picture does
    bool ShowControls();    // shows the controls if the player has hidden them. False: they were visible

private:
    void UpdateIdle();
    engine::Rect PreviewTarget() const;
    void UpdatePreviewRect();
    void UpdateSafeArea();
    bool FilmIsBelow(const doc::Element&) const;

    Desk& desk_;
    doc::Element &chrome_, &zoomHud_, &stage_, &camMenu_, &titles_;
    bool zoomed_ = false, animateRect_ = false;
    float idle_ = 0, rectBlend_ = 1;
    engine::Rect rectFrom_, rectTo_, rect_;  // pixels from the lower left
    engine::Rect shownSafe_;
};

}  // namespace game::ReplayEditing
