#pragma once

#include <functional>
#include <optional>

#include "engine/ui/doc/controls.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/viewer/editing/commands.h"
#include "game/replay/viewer/editing/edit_history.h"

namespace game {
class ReplayCamera;
}

namespace game::ReplayEditing {

namespace doc = engine::ui::doc;

// A stretch of the recording whose one end has been marked; the other end is wherever the playhead is.
struct Marks {
    struct Speed {
        float from, speed;
    };
    std::optional<Speed> speed;
    std::optional<float> shot, repeat;

    bool Any() const { return speed || shot || repeat; }
};

// What all parts of the viewer share: the document, the replay that plays, what is selected, and the history.
// Every change of the edit is made in place, and then committed with a copy from before.
class Desk {
public:
    Desk(doc::Element& viewer, engine::Cancel life) : root(viewer), life(std::move(life)) {}
    void BeginWatching();

    // ---- The document
    doc::Element& root;
    const engine::Cancel life;  // fires when the viewer closes. Check it after each wait
    template <class T = doc::Element> T& Get(std::string_view name) const { return Need(root.Find<T>(name).get(), name); }
    bool Editing() const;

    // Listeners that are called only while a replay plays.
    void OnClick(doc::Button&, std::function<void()>) const;
    void OnClick(std::string_view button, std::function<void()> call) const {
        OnClick(Get<doc::Button>(button), std::move(call));
    }
    template <class E>
    void On(doc::Element& element, std::function<void(E&)> call, doc::Phase phase = doc::Phase::Up) const {
        element.On<E>([call = std::move(call)](E& event) { Watching() ? call(event) : void(); }, phase);
    }

    // ---- The replay. Only while one plays
    static bool Watching();
    static ReplayPlayer& Player();
    static ReplayCamera& Camera();
    static ReplayEdit& Edit() { return Player().Edit(); }
    static float Duration() { return std::max(Player().Recording().Duration(), 0.01f); }
    static Range Playback() { return {Player().StartTime(), Player().EndTime()}; }
    static float Playhead() { return Player().InTeaser() ? Player().StartTime() : Player().Timeline(); }
    static bool LeaveTeaser();                   // pauses at the start. False: it was not playing
    static Range PlaceAtPlayhead(float length);  // where a new item of this length can be placed
    static float SoundStart();                   // like PlaceAtPlayhead, but within the trimmed part

    // ---- Moving in it. Gestures only say where to; the viewer seeks once a frame
    std::optional<float> scrubTarget;
    void Preview(float time);  // plays from shortly before this time
    void BeginScrub();         // pauses playback until the scrubbing ends
    void EndScrub();
    bool Scrubbing() const { return resumeAfterScrub_.has_value(); }
    bool MeansToPlay() const { return resumeAfterScrub_.value_or(Player().playing); }
    void MeanToPlay(bool play) { (resumeAfterScrub_ ? *resumeAfterScrub_ : Player().playing) = play; }

    // ---- Editing
    EditItem selected;
    template <class T> T* Selected() const { return selected.In<T>(Edit()); }
    void Select(EditItem item) { selected = item, lanesDirty = true; }
    std::optional<float> cutTime;  // the time of the selected cut
    Marks marks;
    void CancelMarks() { marks = {}, lanesDirty = true; }
    bool lanesDirty = true;

    EditHistory history;
    // the edit before a gesture that is still going on; an undo breaks the gesture off
    std::optional<ReplayEdit> dragBefore, poseBefore;
    void CommitUndo(ReplayEdit before);  // adds one undo step if anything has changed, and saves the edit
    void CommitUndo(std::optional<ReplayEdit>& pending);
    void Change(const std::function<void(ReplayEdit&)>&);
    void SaveEdits() const;

private:
    template <class T> static T& Need(T* found, std::string_view name) {
        if (!found) throw engine::Error("The replay viewer's document lacks " + std::string(name));
        return *found;
    }

    std::optional<bool> resumeAfterScrub_;
};

}  // namespace game::ReplayEditing
