#include "game/replay/edit/replay_edit.h"

#include <algorithm>
#include <tuple>

using namespace engine;

namespace game {

float ReplaySpeedRegion::SpeedAt(float time) const {
    if (Ramp <= 0) return Speed;
    const float into = Clamp01(std::min(time - Start, End - time) / Ramp);
    return 1 + (Speed - 1) * into * into * (3 - 2 * into);
}

float ReplayRepeat::SlowStart() const { return SlowFrom >= 0 ? std::max(From, std::min(SlowFrom, To)) : From; }

float ReplayRepeat::Elapsed(float time) const {
    if (time < From) return 0;
    const float slow = SlowStart();
    return std::min(slow, time) - From + std::max(0.f, time - slow) / Speed;
}

float ReplayRepeat::TimeAt(float elapsed) const {
    const float slow = SlowStart();
    return elapsed <= slow - From ? From + elapsed : slow + (elapsed - (slow - From)) * Speed;
}

bool ReplayBranding::Equals(const ReplayBranding& other) const {
    const auto texts = [](const ReplayBranding& b) {
        return std::tie(b.Theme, b.Style, b.Logo, b.LogoShape, b.LogoFit, b.LogoBacking, b.SeriesName, b.Ticker, b.Handle);
    };
    return texts(*this) == texts(other) && Near(LogoScale, other.LogoScale);
}

float ReplayEdit::SpeedAt(float time) const {
    for (const ReplaySpeedRegion& region : Speeds)
        if (region.Start <= time && time < region.End) return region.SpeedAt(time);
    return 1;
}

float ReplayEdit::SpeedTime(float from, float to) const {
    constexpr int kRampSteps = 24;
    float seconds = std::max(0.f, to - from);
    for (const ReplaySpeedRegion& region : Speeds) {
        const float begin = std::max(region.Start, from), overlap = std::min(region.End, to) - begin;
        if (overlap <= 0) continue;
        const int steps = region.Ramp > 0 ? kRampSteps : 1;
        const float step = overlap / steps;
        for (int i = 0; i < steps; i++) seconds += step / region.SpeedAt(begin + (i + 0.5f) * step) - step;
    }
    return seconds;
}

float ReplayEdit::RepeatTime(float from, float to, bool countEnd) const {
    float seconds = 0;
    for (const ReplayRepeat& repeat : Repeats) {
        const float at = repeat.InsertAt();
        if (at >= from && (at < to || (countEnd && at == to))) seconds += repeat.Duration();
    }
    return seconds;
}

ReplayEdit::Span ReplayEdit::MomentSpan(float start, float end, float time) const {
    Span span{start, end};
    for (const ReplayRepeat& repeat : Repeats) {
        if (!repeat.Plays()) continue;
        const float at = repeat.InsertAt();
        if (time >= at) span.from = std::max(span.from, at);
        else span.to = std::min(span.to, at);
    }
    return span;
}

const ReplayCameraRegion* ReplayEdit::RegionAt(float time) const {
    for (const ReplayCameraRegion& region : CameraRegions)
        if (region.Start <= time && time < region.End) return &region;
    return nullptr;
}

const ReplayCameraRegion* ReplayEdit::CameraRegionAt(float time) const {
    if (!Replaying || Replaying->Shot == ReplayShot::None) return RegionAt(time);
    const ReplayCameraRegion* original = RegionAt(Replaying->From);
    _repeatRegion.Mode = ReplayCameraMode::Cinematic;
    _repeatRegion.Shot = Replaying->Shot;
    _repeatRegion.Start = Replaying->From;
    _repeatRegion.End = Replaying->To;
    _repeatRegion.Truck = Replaying->Truck >= 0 ? Replaying->Truck : original ? original->Truck : 0;
    return &_repeatRegion;
}

const ReplayTransition* ReplayEdit::TransitionAt(float time, float& progress) const {
    progress = 0;
    if (Replaying) return nullptr;
    for (const ReplayTransition& transition : Transitions) {
        if (transition.Type == ReplayTransitionType::Cut || transition.Time > time) continue;
        const float elapsed = PlaybackTime(transition.Time, time);
        if (elapsed >= transition.Duration) continue;
        progress = elapsed / std::max(transition.Duration, 0.01f);
        return &transition;
    }
    return nullptr;
}

float ReplayEdit::CrowdLevelAt(float time) const {
    if (Crowd.empty()) return 0;
    if (time <= Crowd.front().Time) return Crowd.front().Level;
    for (std::size_t i = 1; i < Crowd.size(); i++) {
        const ReplayCrowdKey &before = Crowd[i - 1], &after = Crowd[i];
        if (after.Time < time) continue;
        return Lerp(before.Level, after.Level,
                    after.Time == before.Time ? 0 : (time - before.Time) / (after.Time - before.Time));
    }
    return Crowd.back().Level;
}

void ReplayEdit::Sanitise() {
    constexpr float kSlowest = 0.01f, kFastest = 100;
    for (ReplaySpeedRegion& region : Speeds) region.Speed = std::clamp(region.Speed, kSlowest, kFastest);
    for (ReplayRepeat& repeat : Repeats) repeat.Speed = std::clamp(repeat.Speed, kSlowest, kFastest);
    Teaser.Speed = std::clamp(Teaser.Speed, kSlowest, kFastest);
}

bool ReplayEdit::operator==(const ReplayEdit& other) const {
    const auto stored = [](const ReplayEdit& e) {
        return std::tie(e.TrimStart, e.TrimEnd, e.Speeds, e.CameraRegions, e.CameraKeys, e.Transitions, e.Effects,
                        e.Overlays, e.Look, e.Audio, e.Sounds, e.Commentary, e.CommentaryOn, e.CommentaryVolume, e.Crowd,
                        e.CrowdSounds, e.CrowdOn, e.CrowdVolume, e.GameVolume, e.BeatSync, e.Aspect, e.ShowOverlay,
                        e.Branding, e.Teaser, e.Export, e.Repeats);
    };
    return stored(*this) == stored(other);
}

}  // namespace game
