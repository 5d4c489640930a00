#include "game/replay/playback/replay_player.h"

#include <algorithm>

#include "engine/audio/audio.h"
#include "engine/core/profiler_scope.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/replay/playback/level_changes.h"
#include "game/replay/playback/replay_stage.h"

using namespace engine;

namespace game {

ReplayPlayer::ReplayPlayer() = default;
ReplayPlayer::~ReplayPlayer() = default;

ReplayPlayer& ReplayPlayer::Begin(ReplayRecording::Shared recording, const RootSet& rootsAtStart) {
    auto& player = SceneObject::Create("ReplayPlayer").Add<ReplayPlayer>();
    player.recording_ = std::move(recording);
    player.levelChanges_ = std::make_unique<LevelChanges>(*player.recording_);
    player.stage_ = std::make_unique<ReplayStage>(*player.recording_, rootsAtStart);
    player.Seek(player.StartTime());
    return player;
}

void ReplayPlayer::End() {
    if (!stage_) return;
    std::exchange(stage_, nullptr)->Release();
    ShowLevelAdded(true);
    OnDestroy();
    Destroy(&GetObject());
}

void ReplayPlayer::OnDestroy() {
    if (recording_) LeaveRepeat();
    timescale_.Cancel();
    PauseAudio(false);
}

// ---- Time

float ReplayPlayer::StartTime() const { return std::clamp(Edit().trimStart, 0.f, recording_->Duration()); }

float ReplayPlayer::EndTime() const {
    const float duration = recording_->Duration();
    return Edit().trimEnd >= 0 ? std::clamp(Edit().trimEnd, StartTime(), duration) : duration;
}

float ReplayPlayer::Length() const {
    return Edit().SpeedTime(StartTime(), EndTime()) + Edit().RepeatTime(StartTime(), EndTime(), true);
}

float ReplayPlayer::Since(float time) const {
    const float now = Timeline();
    const float between = time <= now ? Edit().PlaybackTime(time, now) : -Edit().PlaybackTime(now, time);
    return between + (passed_ ? passed_->seconds : 0) + RepeatElapsed();
}

float ReplayPlayer::Heard(float time) const {
    if (repeat_) return RepeatElapsed() - repeat_->Elapsed(time) + std::max(0.f, repeat_->from - time);
    return time <= time_ ? Edit().SpeedTime(time, time_) : -Edit().SpeedTime(time_, time);
}

void ReplayPlayer::SetTime(float time) {
    time = std::clamp(time, StartTime(), EndTime());
    inTeaser_ = afterTeaser_ = false;
    LeaveRepeat();
    atTop_ = time <= StartTime();
    MoveTo(time);
}

void ReplayPlayer::MoveTo(float time) {
    if (time < time_ || time > time_ + SeekThreshold) return Seek(time);
    Advance(time);
    if (stage_ && !playing) stage_->ShowInMotion(time);
}

void ReplayPlayer::Seek(float time) {
    const ProfilerScope scope("Replay, put elsewhere");
    time_ = time;
    if (stage_) stage_->Seek(time);
}

void ReplayPlayer::Advance(float time) {
    if (recording_->RoundAt(time) != recording_->RoundAt(time_)) return Seek(time);
    const ProfilerScope scope("Replay, played on");
    time_ = time;
    if (stage_) stage_->Advance(time);
}

// ---- Each frame

void ReplayPlayer::OnUpdate() {
    if (!stage_) return;
    EndDeleted();
    if (playing && atTop_ && Edit().teaser.Plays()) BeginTeaser();
    Edit().replaying = repeat_;
    if (const float rate = Rate(); !Near(rate, timescaleValue_)) {
        timescale_ = Timescale::Set(rate);
        timescaleValue_ = rate;
    }
    PauseAudio(!playing);
    if (autoAdvance && playing) Step(time_ + Time::Delta());
}

// Ends what the player has taken out of the edit while it plays. An instant replay whose beginning or place has been moved is
// still the same.
void ReplayPlayer::EndDeleted() {
    if (inTeaser_ && !Edit().teaser.Plays()) EndTeaser();
    const auto isSame = [this](const ReplayRepeat& each) {
        return each.Plays() && (each.from == repeat_->from || each.InsertAt() == repeat_->InsertAt());
    };
    if (repeat_ && std::ranges::none_of(Edit().repeats, isSame)) SetTime(repeat_->InsertAt());
}

float ReplayPlayer::Rate() const {
    if (!playing) return 0;
    return speed * (inTeaser_ ? Edit().teaser.speed : repeat_ ? repeat_->SpeedAt(time_) : Edit().SpeedAt(time_));
}

void ReplayPlayer::Step(float to) {
    const float duration = recording_->Duration();
    if (inTeaser_) return to >= std::min(Edit().teaser.end, duration) ? EndTeaser() : Advance(to);
    if (repeat_) return to >= std::min(repeat_->to, duration) ? EndRepeat() : Advance(to);

    atTop_ = false;
    if (const int due = DueRepeat(to); due >= 0) {
        const ReplayRepeat& repeat = Edit().repeats[due];
        if (passed_ && passed_->at != repeat.InsertAt()) passed_.reset();
        return BeginRepeat(due, std::clamp(repeat.from, 0.f, duration));
    }
    if (to >= EndTime()) to = EndTime(), playing = false;
    to < time_ ? Seek(to) : Advance(to);  // the time may lie after the end, if that was trimmed meanwhile
    if (passed_ && time_ > passed_->at) passed_.reset();
}

void ReplayPlayer::PauseAudio(bool pause) {
    if (std::exchange(audioPaused_, pause) != pause) Audio::SetPaused(pause);
}

// ---- The teaser

void ReplayPlayer::BeginTeaser() {
    atTop_ = afterTeaser_ = false;
    inTeaser_ = true;
    Seek(std::clamp(Edit().teaser.start, 0.f, recording_->Duration()));
}

void ReplayPlayer::EndTeaser() {
    inTeaser_ = false;
    afterTeaser_ = true;
    Seek(StartTime());
}

// ---- Instant replays

int ReplayPlayer::DueRepeat(float until) const {
    const std::vector<ReplayRepeat>& repeats = Edit().repeats;
    const float from = std::max(StartTime(), time_), to = std::min(until, EndTime());
    int due = -1;
    for (int i = 0; i < int(repeats.size()); i++) {
        const float at = repeats[i].InsertAt();
        if (!repeats[i].Plays() || at < from || at > to) continue;
        if (passed_ && at == passed_->at && i <= passed_->index) continue;
        if (due < 0 || at < repeats[due].InsertAt()) due = i;
    }
    return due;
}

void ReplayPlayer::BeginRepeat(int index, float from) {
    Edit().replaying = repeat_ = Edit().repeats[index];
    repeatIndex_ = index;
    lastRepeat_.reset();
    Seek(from);
}

void ReplayPlayer::EndRepeat() {
    passed_ = Passed{repeat_->InsertAt(), repeatIndex_, (passed_ ? passed_->seconds : 0) + repeat_->Duration()};
    lastRepeat_ = std::exchange(repeat_, {});
    Edit().replaying.reset();
    MoveTo(std::clamp(passed_->at, StartTime(), EndTime()));
}

void ReplayPlayer::LeaveRepeat() {
    repeat_ = lastRepeat_ = Edit().replaying = std::nullopt;
    passed_.reset();
}

void ReplayPlayer::PlayRepeat(int index, float elapsed) {
    inTeaser_ = afterTeaser_ = atTop_ = false;
    LeaveRepeat();
    const ReplayRepeat& repeat = Edit().repeats[index];
    BeginRepeat(index, std::max(repeat.from, std::min(repeat.TimeAt(elapsed), repeat.to)));
}

std::optional<ReplayTransition> ReplayPlayer::Seam(float& progress) const {
    progress = 0;
    const std::optional<ReplayRepeat>& repeat = repeat_ ? repeat_ : lastRepeat_;
    if (!repeat) return {};
    const ReplayTransition seam{.time = repeat_ ? repeat->from : repeat->InsertAt(),
                                .type = repeat_ ? repeat->in : repeat->out,
                                .duration = std::max(repeat->transitionDuration, 0.01f)};
    const float elapsed = repeat_ ? RepeatElapsed() : Edit().SpeedTime(seam.time, time_);
    if (seam.type == ReplayTransitionType::Cut || elapsed >= seam.duration) return {};
    progress = elapsed / seam.duration;
    return seam;
}

// ---- The level

int ReplayPlayer::LevelAdded() const { return levelChanges_->Added(); }
int ReplayPlayer::LevelRemoved() const { return levelChanges_->Removed(); }
bool ReplayPlayer::LevelAddedShown() const { return levelChanges_->AddedShown(); }
void ReplayPlayer::ShowLevelAdded(bool shown) { levelChanges_->ShowAdded(shown); }

void ReplayPlayer::Describe(Type<ReplayPlayer>& t) { t.Name("ReplayPlayer").Base<Behaviour>(); }

}  // namespace game
