#pragma once

#include <optional>
#include <vector>

#include "game/replay/edit/edit_items.h"

namespace game {

// How a recording is to be shown. A plain value: copy it to keep it, compare it to see a change.
// "Time" is that of the recording; "playback" is what a viewer sits through, with slow motion and instant replays.
struct ReplayEdit {
    float trimStart = 0;
    float trimEnd = -1;  // negative: the end of the recording
    std::vector<ReplaySpeedRegion> speeds;
    std::vector<ReplayCameraRegion> cameraRegions;
    std::vector<ReplayCameraKey> cameraKeys;
    std::vector<ReplayTransition> transitions;
    std::vector<ReplayEffectRegion> effects;
    std::vector<ReplayOverlay> overlays;
    ReplayLook look;
    std::vector<ReplayAudio> audio;
    std::vector<ReplaySound> sounds;
    ReplayBooth commentary;
    bool commentaryOn = true;
    float commentaryVolume = 1;
    std::vector<ReplayCrowdKey> crowd;
    std::vector<ReplaySound> crowdSounds;
    bool crowdOn = true;
    float crowdVolume = 0.6f, gameVolume = 1;
    bool beatSync = true;  // cuts follow the music
    ReplayAspect aspect = ReplayAspect::Landscape;
    bool showOverlay = true;
    ReplayBranding branding;
    ReplayTeaser teaser;
    ReplayExportLayers exporting;
    std::vector<ReplayRepeat> repeats;

    // The instant replay that plays now; the player sets it. Neither stored nor compared.
    std::optional<ReplayRepeat> replaying;

    bool IsBlank() const;  // nobody has edited it yet, nor the director

    // ---- From time to playback. Spans give seconds of playback
    float SpeedAt(float time) const;
    float SpeedTime(float from, float to) const;  // if regions overlap, SpeedAt uses the first, and SpeedTime uses all
    float RepeatTime(float from, float to, bool countEnd) const;
    float PlaybackTime(float from, float to) const { return SpeedTime(from, to) + RepeatTime(from, to, false); }
    struct Span {
        float from, to;
    };
    Span MomentSpan(float start, float end, float time) const;  // the piece around the time that no instant replay cuts

    // ---- What is in force at a time. nullptr: nothing. Good until the list changes
    const ReplayCameraRegion* RegionAt(float time) const;
    // Like RegionAt, but during an instant replay it returns that one's shot
    const ReplayCameraRegion* CameraRegionAt(float time) const;
    const ReplayTransition* TransitionAt(float time, float& progress) const;
    float CrowdLevelAt(float time) const;

    float CommentaryGain() const { return commentaryOn ? engine::Clamp01(commentaryVolume) : 0; }
    float CrowdGain() const { return crowdOn ? engine::Clamp01(crowdVolume) : 0; }

    // repairs an edit that was read from a file, which may come from a stranger; see sanitising.cpp
    void Sanitise(float duration);

    bool operator==(const ReplayEdit&) const;
    static void Describe(engine::Type<ReplayEdit>&);

private:
    mutable ReplayCameraRegion repeatRegion_;
};

}  // namespace game
