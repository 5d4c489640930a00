#include "game/replay/edit/replay_edit.h"

#include <algorithm>
#include <tuple>

using namespace engine;

namespace game {

float ReplaySpeedRegion::SpeedAt(float time) const {
    if (ramp <= 0) return speed;
    const float into = Clamp01(std::min(time - start, end - time) / ramp);
    return 1 + (speed - 1) * into * into * (3 - 2 * into);
}

float ReplayRepeat::SlowStart() const { return slowFrom >= 0 ? std::max(from, std::min(slowFrom, to)) : from; }

float ReplayRepeat::Elapsed(float time) const {
    if (time < from) return 0;
    const float slow = SlowStart();
    return std::min(slow, time) - from + std::max(0.f, time - slow) / speed;
}

float ReplayRepeat::TimeAt(float elapsed) const {
    const float slow = SlowStart();
    return elapsed <= slow - from ? from + elapsed : slow + (elapsed - (slow - from)) * speed;
}

bool ReplayBranding::Equals(const ReplayBranding& other) const {
    const auto texts = [](const ReplayBranding& b) {
        return std::tie(b.theme, b.style, b.logo, b.logoShape, b.logoFit, b.logoBacking, b.seriesName, b.ticker, b.handle);
    };
    return texts(*this) == texts(other) && Near(logoScale, other.logoScale);
}

bool ReplayEdit::IsBlank() const {
    const auto none = [](const auto&... lists) { return (... && lists.empty()); };
    return none(speeds, cameraRegions, cameraKeys, transitions, effects, overlays, audio, sounds, repeats, crowd,
                crowdSounds, look.preset) &&
           trimStart <= 0 && trimEnd < 0;
}

float ReplayEdit::SpeedAt(float time) const {
    for (const ReplaySpeedRegion& region : speeds)
        if (region.start <= time && time < region.end) return region.SpeedAt(time);
    return 1;
}

float ReplayEdit::SpeedTime(float from, float to) const {
    constexpr int kRampSteps = 24;
    float seconds = std::max(0.f, to - from);
    for (const ReplaySpeedRegion& region : speeds) {
        const float begin = std::max(region.start, from), overlap = std::min(region.end, to) - begin;
        if (overlap <= 0) continue;
        const int steps = region.ramp > 0 ? kRampSteps : 1;
        const float step = overlap / steps;
        for (int i = 0; i < steps; i++) seconds += step / region.SpeedAt(begin + (i + 0.5f) * step) - step;
    }
    return seconds;
}

float ReplayEdit::RepeatTime(float from, float to, bool countEnd) const {
    float seconds = 0;
    for (const ReplayRepeat& repeat : repeats) {
        const float at = repeat.InsertAt();
        if (at >= from && (at < to || (countEnd && at == to))) seconds += repeat.Duration();
    }
    return seconds;
}

ReplayEdit::Span ReplayEdit::MomentSpan(float start, float end, float time) const {
    Span span{start, end};
    for (const ReplayRepeat& repeat : repeats) {
        if (!repeat.Plays()) continue;
        const float at = repeat.InsertAt();
        if (time >= at) span.from = std::max(span.from, at);
        else span.to = std::min(span.to, at);
    }
    return span;
}

const ReplayCameraRegion* ReplayEdit::RegionAt(float time) const {
    for (const ReplayCameraRegion& region : cameraRegions)
        if (region.start <= time && time < region.end) return &region;
    return nullptr;
}

const ReplayCameraRegion* ReplayEdit::CameraRegionAt(float time) const {
    if (!replaying || replaying->shot == ReplayShot::None) return RegionAt(time);
    const ReplayCameraRegion* original = RegionAt(replaying->from);
    repeatRegion_.mode = ReplayCameraMode::Cinematic;
    repeatRegion_.shot = replaying->shot;
    repeatRegion_.start = replaying->from;
    repeatRegion_.end = replaying->to;
    repeatRegion_.truck = replaying->truck >= 0 ? replaying->truck : original ? original->truck : 0;
    return &repeatRegion_;
}

const ReplayTransition* ReplayEdit::TransitionAt(float time, float& progress) const {
    progress = 0;
    if (replaying) return nullptr;
    for (const ReplayTransition& transition : transitions) {
        // the transition lies before the film's start, as does the picture from which it leads away
        const bool isTrimmed = transition.time < trimStart;
        if (transition.type == ReplayTransitionType::Cut || transition.time > time || isTrimmed) continue;
        const float elapsed = PlaybackTime(transition.time, time);
        if (elapsed >= transition.duration) continue;
        progress = elapsed / std::max(transition.duration, 0.01f);
        return &transition;
    }
    return nullptr;
}

float ReplayEdit::CrowdLevelAt(float time) const {
    if (crowd.empty()) return 0;
    if (time <= crowd.front().time) return crowd.front().level;
    for (std::size_t i = 1; i < crowd.size(); i++) {
        const ReplayCrowdKey &before = crowd[i - 1], &after = crowd[i];
        if (after.time < time) continue;
        return Lerp(before.level, after.level,
                    after.time == before.time ? 0 : (time - before.time) / (after.time - before.time));
    }
    return crowd.back().level;
}

bool ReplayEdit::operator==(const ReplayEdit& other) const {
    const auto stored = [](const ReplayEdit& e) {
        return std::tie(e.trimStart, e.trimEnd, e.speeds, e.cameraRegions, e.cameraKeys, e.transitions, e.effects,
                        e.overlays, e.look, e.audio, e.sounds, e.commentary, e.commentaryOn, e.commentaryVolume, e.crowd,
                        e.crowdSounds, e.crowdOn, e.crowdVolume, e.gameVolume, e.beatSync, e.aspect, e.showOverlay,
                        e.branding, e.teaser, e.exporting, e.repeats);
    };
    return stored(*this) == stored(other);
}

}  // namespace game
