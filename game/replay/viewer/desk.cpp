#include "game/replay/viewer/desk.h"

#include "game/data/store/unsaved_work.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game::ReplayEditing {

void Desk::BeginWatching() {
    history = {};
    dragBefore = poseBefore = std::nullopt;
    scrubTarget = cutTime = std::nullopt;
    resumeAfterScrub_.reset();
    Select({});
    CancelMarks();
}

bool Desk::Editing() const {
    static const doc::Word kEditing = "is-editing";
    return root.Has(kEditing);
}

void Desk::OnClick(doc::Button& button, std::function<void()> call) const {
    button.clicked.Add([call = std::move(call)] { Watching() ? call() : void(); }).Forget();
}

// ---- The replay

bool Desk::Watching() { return ReplaySession::Playback() && ReplaySession::Camera(); }
ReplayPlayer& Desk::Player() { return *Ref(ReplaySession::Playback()); }
ReplayCamera& Desk::Camera() { return *ReplaySession::Camera(); }

bool Desk::LeaveTeaser() {
    if (!Player().InTeaser()) return false;
    Player().playing = false;
    Player().SetTime(Player().StartTime());
    return true;
}

Range Desk::PlaceAtPlayhead(float length) {
    const Range film = Playback();  // an item behind the film's end would never be seen
    const float start = std::max(film.start, std::min(Playhead(), film.end - length));
    return {start, std::min(start + length, film.end)};
}

float Desk::SoundStart() { return std::max(Playback().start, std::min(Playhead(), Playback().end - MinRegion)); }

void Desk::Preview(float time) {
    constexpr float PreviewLead = 0.6f;
    Player().playing = true;
    scrubTarget = time - PreviewLead;
}

void Desk::BeginScrub() {
    if (!Scrubbing()) resumeAfterScrub_ = std::exchange(Player().playing, false);
}

void Desk::EndScrub() {
    if (const auto resume = std::exchange(resumeAfterScrub_, {}); resume && Watching()) Player().playing = *resume;
}

// ---- Editing

void Desk::CommitUndo(ReplayEdit before) {
    lanesDirty = true;
    if (history.Commit(std::move(before), Edit())) SaveEdits();
}

void Desk::CommitUndo(std::optional<ReplayEdit>& pending) {
    if (auto before = std::exchange(pending, {}); before && Watching()) CommitUndo(std::move(*before));
}

void Desk::Change(const std::function<void(ReplayEdit&)>& change) {
    ReplayEdit before = Edit();
    change(Edit());
    CommitUndo(std::move(before));
}

void Desk::SaveEdits() const {
    const ReplayRecording::Shared recording = Player().SharedRecording();
    if (Editing() && ReplaySession::StarWaiting(recording)) return;
    const LanguageKey name = UnsavedWork::Named(ReplayLibrary::DisplayName(*recording));
    UnsavedWork::Write("replay " + recording->meta.id, name,
                       [recording, byHand = Editing()] { ReplayLibrary::SaveEdits(*recording, byHand).Throw(); });
}

}  // namespace game::ReplayEditing
