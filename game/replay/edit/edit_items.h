#pragma once

#include <string>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "game/replay/edit/edit_kinds.h"

// What an edit list is made of. Times are seconds of the recording, unless a field says otherwise. `automatic` marks what the
// director placed, and may take away again. Places on the screen run from 0 to 1.
namespace game {

struct ReplaySpeedRegion {
    float start = 0, end = 0, speed = 1;
    float ramp = 0;  // seconds over which the speed eases in, and out

    float SpeedAt(float time) const;
    bool operator==(const ReplaySpeedRegion&) const = default;
    static void Describe(engine::Type<ReplaySpeedRegion>&);
};

struct ReplayCameraRegion {
    float start = 0, end = 0;
    ReplayCameraMode mode = ReplayCameraMode::Chase;
    int truck = 0;
    ReplayShot shot = ReplayShot::None;
    engine::Vec3 anchor = {};  // where the camera stands
    float side = 1;            // the side of the action from which it films, +1 or -1
    float frame = 0;           // height of the view, metres

    bool operator==(const ReplayCameraRegion&) const = default;
    static void Describe(engine::Type<ReplayCameraRegion>&);
};

struct ReplayCameraKey {
    float time = 0;
    engine::Vec3 position = {};
    engine::Quat rotation = {};
    float fov = 0;
    int lookAtTruck = -1;

    bool operator==(const ReplayCameraKey&) const = default;
    static void Describe(engine::Type<ReplayCameraKey>&);
};

struct ReplayTransition {
    float time = 0;  // the time of the cut
    ReplayTransitionType type = ReplayTransitionType::Cut;
    float duration = 0.5f;  // seconds of playback
    bool automatic = false;
    engine::Vec2 centre = {0.5f, 0.5f};
    bool reverse = false;

    bool operator==(const ReplayTransition&) const = default;
    static void Describe(engine::Type<ReplayTransition>&);
};

struct ReplayEffectRegion {
    float start = 0, end = 0;
    ReplayEffectType type = ReplayEffectType::Shake;
    float intensity = 1;
    bool automatic = false;

    bool operator==(const ReplayEffectRegion&) const = default;
    static void Describe(engine::Type<ReplayEffectRegion>&);
};

struct ReplayLook {
    std::string preset = {};
    float intensity = 1;
    float exposure = 0, contrast = 0, saturation = 0, temperature = 0, tint = 0, vignette = 0, grain = 0;

    bool operator==(const ReplayLook&) const = default;
    static void Describe(engine::Type<ReplayLook>&);
};

struct ReplayOverlay {
    float start = 0, end = 0;
    ReplayOverlayKind kind = ReplayOverlayKind::Text;
    std::string templateName = {}, text = {}, subtext = {}, media = {}, stat = {};
    std::string logo = {}, theme = {}, style = {}, logoShape = {}, logoFit = {};
    float logoScale = 0;
    std::string logoBacking = {};
    int truck = -1;
    engine::Vec2 position = {0.5f, 0.5f};
    float scale = 1, rotation = 0;
    engine::Colour color = engine::Colour::White();
    ReplayOverlayAnim in = ReplayOverlayAnim::Pop, out = ReplayOverlayAnim::Fade;
    ReplayOverlayLoop loop = ReplayOverlayLoop::None;
    int layer = 0;  // higher ones are drawn later
    bool automatic = false;

    bool operator==(const ReplayOverlay&) const = default;
    static void Describe(engine::Type<ReplayOverlay>&);
};

// A song of the catalogue, or imported music.
struct ReplayAudio {
    float start = 0, end = 0;
    std::string song = {}, media = {};
    float volume = 0.8f;
    float offset = 0;  // seconds into the song
    float fadeIn = 0.3f, fadeOut = 1;
    bool fitToLength = true;
    bool duck = true;  // true: the music is lowered under voices
    int lane = 0;
    bool automatic = false;

    bool operator==(const ReplayAudio&) const = default;
    static void Describe(engine::Type<ReplayAudio>&);
};

// A sound effect or a spoken line.
struct ReplaySound {
    float time = 0;
    std::string sound = {};
    float volume = 1, pitch = 1;
    int lane = 0;
    bool automatic = false;

    bool operator==(const ReplaySound&) const = default;
    static void Describe(engine::Type<ReplaySound>&);
};

// Who comments: the personas of the play-by-play voice and of the colour voice.
struct ReplayBooth {
    static constexpr const char* None = "none";
    std::string pbp = {}, color = {};

    bool operator==(const ReplayBooth&) const = default;
    static void Describe(engine::Type<ReplayBooth>&);
};

// A clip that plays before the start.
struct ReplayTeaser {
    float start = 0, end = 0, speed = 0.5f;
    bool enabled = true;

    bool Plays() const { return enabled && end - start > 0.1f && speed > 0; }
    bool operator==(const ReplayTeaser&) const = default;
    static void Describe(engine::Type<ReplayTeaser>&);
};

// An instant replay: a span that plays once more, at normal speed up to SlowStart() and slowly from there.
struct ReplayRepeat {
    static constexpr float DefaultSpeed = 0.4f;

    float from = 0, to = 0;
    float at = -1;  // when it plays; negative: at `to`
    float speed = DefaultSpeed;
    float slowFrom = -1;                 // when slow motion begins; negative: at `from`
    ReplayShot shot = ReplayShot::None;  // None keeps the camera
    int truck = -1;
    ReplayTransitionType in = ReplayTransitionType::StingerLogo, out = ReplayTransitionType::StingerLogo;
    float transitionDuration = 0.8f;
    bool enabled = true, automatic = false;

    float InsertAt() const { return at >= 0 ? at : to; }
    bool Plays() const { return enabled && to - from > 0.1f && speed > 0; }
    float SlowStart() const;
    float Duration() const { return Plays() ? Elapsed(to) : 0; }  // seconds of playback
    float Elapsed(float time) const;                              // seconds of playback from `from` to this time
    float TimeAt(float elapsed) const;                            // the reverse of Elapsed
    float SpeedAt(float time) const { return time < SlowStart() ? 1 : speed; }

    bool operator==(const ReplayRepeat&) const = default;
    static void Describe(engine::Type<ReplayRepeat>&);
};

struct ReplayCrowdKey {
    float time = 0, level = 0;

    bool operator==(const ReplayCrowdKey&) const = default;
    static void Describe(engine::Type<ReplayCrowdKey>&);
};

// The look of the broadcast graphics.
struct ReplayBranding {
    std::string theme = {}, style = {}, logo = {}, logoShape = {}, logoFit = {};
    float logoScale = 1;
    std::string logoBacking = {}, seriesName = {}, ticker = {}, handle = {};

    bool Equals(const ReplayBranding&) const;  // forgives rounding in the scale
    bool IsDefault() const { return Equals({}); }
    bool operator==(const ReplayBranding&) const = default;
    static void Describe(engine::Type<ReplayBranding>&);
};

struct ReplayExportLayers {
    bool overlays = true, captions = true, voice = true, music = true, effects = true, game = true, crowd = true;
    bool separate = false;  // a file for each layer, in place of one video

    bool operator==(const ReplayExportLayers&) const = default;
    static void Describe(engine::Type<ReplayExportLayers>&);
};

}  // namespace game
