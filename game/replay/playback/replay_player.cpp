#include "game/replay/playback/replay_player.h"

#include <algorithm>

#include "engine/audio/audio.h"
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
    player._recording = std::move(recording);
    player._levelChanges = std::make_unique<LevelChanges>(*player._recording);
    player._stage = std::make_unique<ReplayStage>(*player._recording, rootsAtStart);
    player.Seek(player.StartTime());
    return player;
}

void ReplayPlayer::End() {
    if (!_stage) return;
    std::exchange(_stage, nullptr)->Release();
    ShowLevelAdded(true);
    OnDestroy();
    Destroy(&GetObject());
}

void ReplayPlayer::OnDestroy() {
    if (_recording) LeaveRepeat();
    _timescale.Cancel();
    PauseAudio(false);
}

// ---- Time

float ReplayPlayer::StartTime() const { return std::clamp(Edit().TrimStart, 0.f, _recording->Duration()); }

float ReplayPlayer::EndTime() const {
    const float duration = _recording->Duration();
    return Edit().TrimEnd >= 0 ? std::clamp(Edit().TrimEnd, StartTime(), duration) : duration;
}

float ReplayPlayer::Length() const {
    return Edit().SpeedTime(StartTime(), EndTime()) + Edit().RepeatTime(StartTime(), EndTime(), true);
}

float ReplayPlayer::Since(float time) const {
    const float now = Timeline();
    const float between = time <= now ? Edit().PlaybackTime(time, now) : -Edit().PlaybackTime(now, time);
    return between + (_passed ? _passed->seconds : 0) + RepeatElapsed();
}

float ReplayPlayer::Heard(float time) const {
    if (_repeat) return RepeatElapsed() - _repeat->Elapsed(time) + std::max(0.f, _repeat->From - time);
    return time <= _time ? Edit().SpeedTime(time, _time) : -Edit().SpeedTime(_time, time);
}

void ReplayPlayer::SetTime(float time) {
    time = std::clamp(time, StartTime(), EndTime());
    _inTeaser = _afterTeaser = false;
    LeaveRepeat();
    _atTop = time <= StartTime();
    MoveTo(time);
}

void ReplayPlayer::MoveTo(float time) { time<_time || time> _time + SeekThreshold ? Seek(time) : Advance(time); }

void ReplayPlayer::Seek(float time) {
    _time = time;
    if (_stage) _stage->Seek(time);
}

void ReplayPlayer::Advance(float time) {
    if (_recording->RoundAt(time) != _recording->RoundAt(_time)) return Seek(time);
    _time = time;
    if (_stage) _stage->Advance(time);
}

// ---- Each frame

void ReplayPlayer::OnUpdate() {
    if (!_stage) return;
    if (Playing && _atTop && Edit().Teaser.Plays()) BeginTeaser();
    Edit().Replaying = _repeat;
    if (const float rate = Rate(); !Near(rate, _timescaleValue)) {
        _timescale = Timescale::Set(rate);
        _timescaleValue = rate;
    }
    PauseAudio(!Playing);
    if (AutoAdvance && Playing) Step(_time + Time::Delta());
}

float ReplayPlayer::Rate() const {
    if (!Playing) return 0;
    return Speed * (_inTeaser ? Edit().Teaser.Speed : _repeat ? _repeat->SpeedAt(_time) : Edit().SpeedAt(_time));
}

void ReplayPlayer::Step(float to) {
    const float duration = _recording->Duration();
    if (_inTeaser) return to >= std::min(Edit().Teaser.End, duration) ? EndTeaser() : Advance(to);
    if (_repeat) return to >= std::min(_repeat->To, duration) ? EndRepeat() : Advance(to);

    _atTop = false;
    if (const int due = DueRepeat(to); due >= 0) {
        const ReplayRepeat& repeat = Edit().Repeats[due];
        if (_passed && _passed->at != repeat.InsertAt()) _passed.reset();
        return BeginRepeat(repeat, due, std::clamp(repeat.From, 0.f, duration));
    }
    if (to >= EndTime()) to = EndTime(), Playing = false;
    to < _time ? Seek(to) : Advance(to);  // the end may have been trimmed meanwhile
    if (_passed && _time > _passed->at) _passed.reset();
}

void ReplayPlayer::PauseAudio(bool pause) {
    if (std::exchange(_audioPaused, pause) != pause) Audio::SetPaused(pause);
}

// ---- The teaser

void ReplayPlayer::BeginTeaser() {
    _atTop = _afterTeaser = false;
    _inTeaser = true;
    Seek(std::clamp(Edit().Teaser.Start, 0.f, _recording->Duration()));
}

void ReplayPlayer::EndTeaser() {
    _inTeaser = false;
    _afterTeaser = true;
    Seek(StartTime());
}

// ---- Instant replays

int ReplayPlayer::DueRepeat(float until) const {
    const std::vector<ReplayRepeat>& repeats = Edit().Repeats;
    const float from = std::max(StartTime(), _time), to = std::min(until, EndTime());
    int due = -1;
    for (int i = 0; i < int(repeats.size()); i++) {
        const float at = repeats[i].InsertAt();
        if (!repeats[i].Plays() || at < from || at > to) continue;
        if (_passed && at == _passed->at && i <= _passed->index) continue;
        if (due < 0 || at < repeats[due].InsertAt()) due = i;
    }
    return due;
}

void ReplayPlayer::BeginRepeat(const ReplayRepeat& repeat, int index, float from) {
    Edit().Replaying = _repeat = repeat;
    _repeatIndex = index;
    _lastRepeat.reset();
    Seek(from);
}

void ReplayPlayer::EndRepeat() {
    _passed = Passed{_repeat->InsertAt(), _repeatIndex, (_passed ? _passed->seconds : 0) + _repeat->Duration()};
    _lastRepeat = std::exchange(_repeat, {});
    Edit().Replaying.reset();
    MoveTo(std::clamp(_passed->at, StartTime(), EndTime()));
}

void ReplayPlayer::LeaveRepeat() {
    _repeat = _lastRepeat = Edit().Replaying = std::nullopt;
    _passed.reset();
}

void ReplayPlayer::PlayRepeat(const ReplayRepeat& wanted, float elapsed) {
    const ReplayRepeat repeat = wanted;  // it may be the one that is about to be left
    _inTeaser = _afterTeaser = _atTop = false;
    LeaveRepeat();
    const int index = int(std::ranges::find(Edit().Repeats, repeat) - Edit().Repeats.begin());
    BeginRepeat(repeat, index, std::max(repeat.From, std::min(repeat.TimeAt(elapsed), repeat.To)));
}

const ReplayTransition* ReplayPlayer::Seam(float& progress) const {
    progress = 0;
    const std::optional<ReplayRepeat>& repeat = _repeat ? _repeat : _lastRepeat;
    if (!repeat) return nullptr;
    _seam.Type = _repeat ? repeat->In : repeat->Out;
    _seam.Time = _repeat ? repeat->From : repeat->InsertAt();
    _seam.Duration = std::max(repeat->TransitionDuration, 0.01f);
    const float elapsed = _repeat ? RepeatElapsed() : Edit().SpeedTime(_seam.Time, _time);
    if (_seam.Type == ReplayTransitionType::Cut || elapsed >= _seam.Duration) return nullptr;
    progress = elapsed / _seam.Duration;
    return &_seam;
}

// ---- The level

int ReplayPlayer::LevelAdded() const { return _levelChanges->Added(); }
int ReplayPlayer::LevelRemoved() const { return _levelChanges->Removed(); }
bool ReplayPlayer::LevelAddedShown() const { return _levelChanges->AddedShown(); }
void ReplayPlayer::ShowLevelAdded(bool shown) { _levelChanges->ShowAdded(shown); }

void ReplayPlayer::Describe(Type<ReplayPlayer>& t) { t.Name("ReplayPlayer").Base<Behaviour>(); }

}  // namespace game
