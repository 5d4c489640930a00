#pragma once

#include "game/replay/viewer/pointers.h"
#include "game/replay/viewer/timeline/timeline_view.h"

namespace game::ReplayEditing {

class Sheet;

// What fingers and the mouse do on the timeline. A drag scrubs, and glides on after a flick; two fingers or the wheel
// zoom. A tap selects, and only what is selected can be dragged.
class TimelineGestures {
public:
    TimelineGestures(Desk&, Lanes&, TimelineView&, Sheet&);
    TimelineGestures(const TimelineGestures&) = delete;

    void UpdateFling();  // call it in each frame
    void ResetTimelineInput();

private:
    enum class LaneDrag { None, Scrub, Move, Start, End, Cut, Pan, Zoom };
    struct Pick {
        LaneDrag drag = LaneDrag::Scrub;
        EditItem item = {};
        float grab = 0;  // where the item was grabbed, in seconds from its start; for a cut, its time
    };
    struct Gesture {
        Pick pick{LaneDrag::None};
        engine::Vec2 down = {};
        float downViewTime = 0, downScroll = 0, restoreTime = 0;
        bool moved = false;
        float velocity = 0, lastView = 0;  // seconds a second
        double lastMove = 0;
        float zoomSpread = 0, zoomPps = 0;
    };

    void OnTrackDown(doc::PointerDown&);
    void OnTrackMove(const doc::PointerMove&);
    void OnTrackWheel(doc::Wheel&);
    void ReleaseTrackPointer(int pointer, bool released);
    void BeginMotion(engine::Vec2 delta);
    void Scrub(float deltaX);
    void DragSelected(float x);
    void EndTrackDrag(bool fling);
    bool DragsItem() const;

    Pick PickLaneItem(engine::Vec2 at);
    void TapTrack(const Pick&);
    float SnapTime(float time) const;

    Desk& desk_;
    Lanes& lanes_;
    TimelineView& view_;
    Sheet& sheet_;
    doc::Element& timeline_;
    Pointers trackPointers_;
    Gesture gesture_;
    float fling_ = 0;
};

}  // namespace game::ReplayEditing
