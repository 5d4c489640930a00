#pragma once

#include <optional>
#include <vector>

#include "game/replay/edit/edit_items.h"

namespace game {

// How a recording is to be shown. A plain value: copy it to keep it, compare it to see a change.
// "Time" is that of the recording; "playback" is what a viewer sits through, with slow motion and instant replays.
struct ReplayEdit {
    float TrimStart = 0;
    float TrimEnd = -1;  // negative: at the end
    std::vector<ReplaySpeedRegion> Speeds;
    std::vector<ReplayCameraRegion> CameraRegions;
    std::vector<ReplayCameraKey> CameraKeys;
    std::vector<ReplayTransition> Transitions;
    std::vector<ReplayEffectRegion> Effects;
    std::vector<ReplayOverlay> Overlays;
    ReplayLook Look;
    std::vector<ReplayAudio> Audio;
    std::vector<ReplaySound> Sounds;
    ReplayBooth Commentary;
    bool CommentaryOn = true;
    float CommentaryVolume = 1;
    std::vector<ReplayCrowdKey> Crowd;
    std::vector<ReplaySound> CrowdSounds;
    bool CrowdOn = true;
    float CrowdVolume = 0.6f, GameVolume = 1;
    bool BeatSync = true;  // cuts follow the music
    ReplayAspect Aspect = ReplayAspect::Landscape;
    bool ShowOverlay = true;
    ReplayBranding Branding;
    ReplayTeaser Teaser;
    ReplayExportLayers Export;
    std::vector<ReplayRepeat> Repeats;

    // The instant replay that plays now; the player sets it. Neither stored nor compared.
    std::optional<ReplayRepeat> Replaying;

    // ---- From time to playback. Spans give seconds of playback
    float SpeedAt(float time) const;              // of overlapping regions the first counts here,
    float SpeedTime(float from, float to) const;  // and all count here
    float RepeatTime(float from, float to, bool countEnd) const;
    float PlaybackTime(float from, float to) const { return SpeedTime(from, to) + RepeatTime(from, to, false); }
    struct Span {
        float from, to;
    };
    Span MomentSpan(float start, float end, float time) const;  // the piece around the time that no instant replay cuts

    // ---- What is in force at a time. nullptr: nothing. Good until the list changes
    const ReplayCameraRegion* RegionAt(float time) const;
    const ReplayCameraRegion* CameraRegionAt(float time) const;  // the same, or the shot of the instant replay that plays
    const ReplayTransition* TransitionAt(float time, float& progress) const;
    float CrowdLevelAt(float time) const;

    float CommentaryGain() const { return CommentaryOn ? engine::Clamp01(CommentaryVolume) : 0; }
    float CrowdGain() const { return CrowdOn ? engine::Clamp01(CrowdVolume) : 0; }

    void Sanitise();  // after reading: at a speed of 0 playback would stand for ever

    bool operator==(const ReplayEdit&) const;
    static void Describe(engine::Type<ReplayEdit>&);

private:
    mutable ReplayCameraRegion _repeatRegion;
};

}  // namespace game
