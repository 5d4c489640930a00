#include "game/replay/music/voices.h"

#include "engine/audio/audio.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"

using namespace engine;

namespace game {
namespace {

constexpr double kStartLead = 0.1, kScheduleAhead = 0.5;
constexpr float kPreRoll = 0.02f, kPostRoll = 0.01f;  // seconds by which two pieces of a song overlap
constexpr float kEarly = 0.05f;  // seconds, more than a frame takes: what a sound has to begin with is never cut off
constexpr float kDriftLimit = 0.05f, kSeekLimit = 0.2f;
constexpr int kDriftFrames = 3;

// Seconds that the mixer works ahead of the clock, which it doesn't while a film is being made.
float Lead() { return Time::CaptureRate() ? 0 : float(kStartLead); }

float Wrapped(float seconds, float length) { return seconds - length * std::floor(seconds / length); }

float FadeGain(const ReplayAudio& music, float t, float length) {
    const auto ramp = [&](float seconds, float fade) {
        return fade > 0 ? Clamp01(seconds / std::min(fade, length / 2)) : 1;
    };
    return ramp(t, music.fadeIn) * ramp(length - t, music.fadeOut);
}

}  // namespace

Speaker::Speaker(SceneObject& host, bool loop) : source_(&host.Add<AudioSource>()) {
    source_->loop = loop, source_->priority = 0, source_->ignoreListenerVolume = true;
}

void Speaker::Cue(AudioClip& clip, float seconds, float pitch, double atClock) {
    source_->Stop();
    source_->SetClip(&clip), source_->pitch = pitch;
    source_->SetPosition(std::max(std::min(RoundToInt(double(seconds) * clip.Rate()), clip.Frames() - 1), 0));
    source_->PlayAt(atClock);
}

// ---- Effects and loops

void SfxVoice::Follow(float seconds, float pitch, float volume) {
    AudioClip* audio = clip_->audio.Get();
    const float from = seconds + pitch * Lead();  // where the mixer can still begin
    if (!audio || audio->Length() <= 0 || from < -kEarly * pitch || (!speaker_->loop && seconds >= audio->Length()))
        return Stop();
    if (startedAt_ && (!Near(speaker_->pitch, pitch) || Drifted(seconds))) Stop();
    speaker_->volume = volume;
    if (startedAt_ || (!speaker_->loop && from >= audio->Length())) return;
    const float first = std::max(from, 0.f);
    startedAt_ = Audio::Clock() + Lead() + (first - from) / pitch;
    speaker_.Cue(*audio, Wrapped(first, audio->Length()), pitch, *startedAt_);
}

bool SfxVoice::Drifted(float seconds) const {
    if (Audio::Clock() <= *startedAt_ + kStartLead || !speaker_->IsPlaying()) return false;
    const float length = clip_->audio->Length(), off = speaker_->Time() - seconds;
    return std::abs(speaker_->loop ? Wrapped(off + length / 2, length) - length / 2 : off) > kSeekLimit;
}

void SfxVoice::Stop() {
    if (std::exchange(startedAt_, {})) speaker_->Stop();
}

// ---- Music

void MusicVoice::RefreshPlan(const ReplayAudio& music, float target) {
    if (planned_ && std::abs(target - planned_->target) < 0.001f && planned_->offset == music.offset &&
        planned_->fit == music.fitToLength)
        return;
    Stop();
    planned_ = {target, music.offset, music.fitToLength};
    plan_ = ReplayMusicCatalog::Plan(*song_, music, target);
}

void MusicVoice::Follow(const ReplayAudio& music, float seconds, float pitch, float gain) {
    const float length = ReplayMusicCatalog::Length(plan_);
    if (!clip_->audio || seconds >= length) return Stop();
    if (run_) Advance();
    if (run_ && (!Near(run_->pitch, pitch) || Drifted(seconds))) Stop();
    if (!run_) Begin(seconds, pitch);
    for (const Speaker& speaker : speakers_)
        speaker->volume = Clamp01(music.volume) * gain * FadeGain(music, seconds, length);
}

void MusicVoice::Begin(float seconds, float pitch) {
    float into = seconds + Lead() * pitch;
    for (int segment = 0; segment < std::ssize(plan_); into -= plan_[segment++].Length())
        if (into < plan_[segment].Length()) {
            run_ = {segment, Audio::Clock() + Lead(), plan_[segment].sourceStart + into, pitch};
            speakers_[0].Cue(*clip_->audio, run_->source, pitch, run_->clock);
            return Advance();
        }
}

void MusicVoice::Advance() {
    Run& run = *run_;
    const double join = run.clock + (plan_[run.segment].sourceEnd - run.source) / run.pitch;
    const auto* next = run.segment + 1 < std::ssize(plan_) ? &plan_[run.segment + 1] : nullptr;
    if (!run.queued && join - Audio::Clock() < kScheduleAhead) {
        speakers_[run.active]->EndAt(join + kPostRoll / run.pitch);
        if (const float early = next ? std::min(kPreRoll, next->sourceStart) : 0; next)
            speakers_[1 - run.active].Cue(*clip_->audio, next->sourceStart - early, run.pitch, join - early / run.pitch);
        run.queued = true;
    }
    if (next && Audio::Clock() >= join) run = {run.segment + 1, join, next->sourceStart, run.pitch, 1 - run.active};
}

// Whether the music is out of time. A small drift must last for some frames, since a single slow frame is no reason for a
// jump that can be heard.
bool MusicVoice::Drifted(float seconds) {
    const Speaker& speaker = speakers_[run_->active];
    if (Audio::Clock() <= run_->clock + kStartLead) return false;
    const float source = speaker->IsPlaying() ? speaker->Time() : plan_[run_->segment].sourceEnd;
    const float heard =
        ReplayMusicCatalog::Length(std::span(plan_).first(run_->segment)) + source - plan_[run_->segment].sourceStart;
    const float drift = std::abs(heard - seconds);
    run_->driftFrames = drift > kDriftLimit ? run_->driftFrames + 1 : 0;
    return drift > kSeekLimit || run_->driftFrames >= kDriftFrames;
}

void MusicVoice::Stop() {
    if (!std::exchange(run_, {})) return;
    for (const Speaker& speaker : speakers_) speaker->Stop();
}

}  // namespace game
