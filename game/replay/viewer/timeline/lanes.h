#pragma once

#include <vector>

#include "game/replay/viewer/desk.h"
#include "game/replay/viewer/timeline/element_pool.h"

namespace game::ReplayEditing {

// Shows the edit as clips on nine lanes, and knows what lies where. Clips are placed in shares of the recording, so
// zooming only widens the lanes.
class Lanes {
public:
    static constexpr int MaxLaneRows = 3;

    struct LaneClip {
        EditItem item;  // empty for a mark that isn't part of the edit yet
        Range span;
        std::string slug, label;
        bool automatic = false;
        int row = 0;
        doc::Element* shown = nullptr;
    };
    struct Beat {
        float time;
        bool down;
    };
    struct Lane {
        doc::Element &band, &gutter;
        ElementPool clipPool, markPool;
        std::vector<LaneClip> clips = {};  // later ones lie on top
        int rows = 1;
        std::vector<std::pair<EditItem, std::vector<Beat>>> beats = {};  // for each music clip on this lane, its beats
    };
    enum Number { kShots, kSpeeds, kRepeats, kEffects, kTexts, kSounds, kMusic };  // music has three lanes

    explicit Lanes(Desk&);
    Lanes(const Lanes&) = delete;

    void RebuildLanes();
    void FitClips(float pixelsPerSecond);

    const std::vector<Lane>& All() const { return lanes_; }
    const std::vector<float>& Seams() const { return cuts_; }
    const Lane* BandAt(float panelY) const;  // nullptr: none
    static int RowAt(const Lane&, float panelY);
    // The nearest edge or beat of another item that is less than `reach` away from the time. If there is none, `best`.
    float SnapTime(float time, EditItem dragged, float best, float reach) const;

    static int Pack(std::vector<LaneClip>&);  // sorts them, sets their rows, and gives how many there are
    static std::vector<Beat> BeatTicks(const ReplayEdit&, const ReplayAudio&);

private:
    void ShowSelection() const;
    void CollectClips();
    void AddPendingMarks();
    void FillLane(Lane&);
    void FitClip(const Lane&, const LaneClip&) const;
    void AddMark(Lane&, std::string classes, float time, bool selected);
    void AddSeams();

    Desk& desk_;
    std::vector<Lane> lanes_;
    ElementPool seamPool_;
    std::vector<float> cuts_;
    float pps_ = 0;
};

}  // namespace game::ReplayEditing
