#pragma once

#include "game/replay/viewer/timeline/lanes.h"

namespace engine::ui {
class Painter;
}

namespace game::ReplayEditing {

// The window onto the lanes, with its ruler. The playhead stays in the middle, and the lanes slide below it.
class TimelineView {
public:
    static constexpr float DefaultView = 12;  // seconds across
    static constexpr float MaxZoom = 400;

    TimelineView(Desk&, Lanes&);
    TimelineView(const TimelineView&) = delete;

    // Gestures change these freely; the next Update limits them.
    float pps = 0;         // units a second; 0: not laid out yet
    float laneScroll = 0;  // how far the lanes are scrolled down, in units
    bool frozen = false;   // true: the view doesn't follow the playhead

    void Update();  // call it in each frame in which the timeline is visible
    void Repaint() { overlay_.Repaint(); }

    float ViewTime() const { return viewTime_; }
    float TimeAtX(float panelX) const;
    bool Shows(float panelY) const;
    float HiddenHeight() const;  // how much of the lanes' height doesn't fit on the screen

    static float RulerStep(float pps);
    static std::string RulerText(float seconds);

private:
    void ApplyZoom();
    void FitLanes();
    void ShowChosen();
    void UpdateRuler(float width);
    void PaintRuler(engine::ui::Painter&) const;
    void PaintTracks(engine::ui::Painter&) const;

    const Desk& desk_;
    Lanes& lanes_;
    doc::Element &tracks_, &content_, &ruler_, &gutter_, &overlay_;
    ElementPool rulerLabels_;
    float viewTime_ = 0, shownPps_ = -1, shownDuration_ = -1, shownHeight_ = -1;
    std::pair<int, int> shownLabels_;
    EditItem chosen_;
    bool isNewlyChosen_ = false;
};

}  // namespace game::ReplayEditing
