#pragma once

#include <string>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "game/replay/edit/edit_kinds.h"

// What an edit list is made of. Times are seconds of the recording, unless a field says otherwise. `Auto` marks what the
// director placed, and may take away again. Places on the screen run from 0 to 1.
namespace game {

struct ReplaySpeedRegion {
    float Start = 0, End = 0, Speed = 1;
    float Ramp = 0;  // seconds over which the speed eases in, and out

    float SpeedAt(float time) const;
    bool operator==(const ReplaySpeedRegion&) const = default;
    static void Describe(engine::Type<ReplaySpeedRegion>&);
};

struct ReplayCameraRegion {
    float Start = 0, End = 0;
    ReplayCameraMode Mode = ReplayCameraMode::Chase;
    int Truck = 0;
    ReplayShot Shot = ReplayShot::None;
    engine::Vec3 Anchor = {};  // where the rig stands
    float Side = 1;            // of the action, +1 or -1
    float Frame = 0;           // height of the view, metres

    bool operator==(const ReplayCameraRegion&) const = default;
    static void Describe(engine::Type<ReplayCameraRegion>&);
};

struct ReplayCameraKey {
    float Time = 0;
    engine::Vec3 Position = {};
    engine::Quat Rotation = {};
    float Fov = 0;
    int LookAtTruck = -1;

    bool operator==(const ReplayCameraKey&) const = default;
    static void Describe(engine::Type<ReplayCameraKey>&);
};

struct ReplayTransition {
    float Time = 0;  // of the cut
    ReplayTransitionType Type = ReplayTransitionType::Cut;
    float Duration = 0.5f;  // seconds of playback
    bool Auto = false;
    engine::Vec2 Centre = {0.5f, 0.5f};
    bool Reverse = false;

    bool operator==(const ReplayTransition&) const = default;
    static void Describe(engine::Type<ReplayTransition>&);
};

struct ReplayEffectRegion {
    float Start = 0, End = 0;
    ReplayEffectType Type = ReplayEffectType::Shake;
    float Intensity = 1;
    bool Auto = false;

    bool operator==(const ReplayEffectRegion&) const = default;
    static void Describe(engine::Type<ReplayEffectRegion>&);
};

struct ReplayLook {
    std::string Preset = {};
    float Intensity = 1;
    float Exposure = 0, Contrast = 0, Saturation = 0, Temperature = 0, Tint = 0, Vignette = 0, Grain = 0;

    bool operator==(const ReplayLook&) const = default;
    static void Describe(engine::Type<ReplayLook>&);
};

struct ReplayOverlay {
    float Start = 0, End = 0;
    ReplayOverlayKind Kind = ReplayOverlayKind::Text;
    std::string Template = {}, Text = {}, Subtext = {}, Media = {}, Stat = {};
    std::string Logo = {}, Theme = {}, Style = {}, LogoShape = {}, LogoFit = {};
    float LogoScale = 0;
    std::string LogoBacking = {};
    int Truck = -1;
    engine::Vec2 Position = {0.5f, 0.5f};
    float Scale = 1, Rotation = 0;
    engine::Colour Color = engine::Colour::White();
    ReplayOverlayAnim In = ReplayOverlayAnim::Pop, Out = ReplayOverlayAnim::Fade;
    ReplayOverlayLoop Loop = ReplayOverlayLoop::None;
    int Layer = 0;  // higher ones are drawn later
    bool Auto = false;

    bool operator==(const ReplayOverlay&) const = default;
    static void Describe(engine::Type<ReplayOverlay>&);
};

// A song of the catalogue, or imported music.
struct ReplayAudio {
    float Start = 0, End = 0;
    std::string Song = {}, Media = {};
    float Volume = 0.8f;
    float Offset = 0;  // seconds into the song
    float FadeIn = 0.3f, FadeOut = 1;
    bool FitToLength = true;
    bool Duck = true;  // lowered under voices
    int Lane = 0;
    bool Auto = false;

    bool operator==(const ReplayAudio&) const = default;
    static void Describe(engine::Type<ReplayAudio>&);
};

// A sound effect or a spoken line.
struct ReplaySound {
    float Time = 0;
    std::string Sound = {};
    float Volume = 1, Pitch = 1;
    int Lane = 0;
    bool Auto = false;

    bool operator==(const ReplaySound&) const = default;
    static void Describe(engine::Type<ReplaySound>&);
};

// Who comments: the personas of the play-by-play voice and of the colour voice.
struct ReplayBooth {
    static constexpr const char* None = "none";
    std::string Pbp = {}, Color = {};

    bool operator==(const ReplayBooth&) const = default;
    static void Describe(engine::Type<ReplayBooth>&);
};

// A clip that plays before the start.
struct ReplayTeaser {
    float Start = 0, End = 0, Speed = 0.5f;
    bool Enabled = true;

    bool Plays() const { return Enabled && End - Start > 0.1f && Speed > 0; }
    bool operator==(const ReplayTeaser&) const = default;
    static void Describe(engine::Type<ReplayTeaser>&);
};

// An instant replay: a span that plays once more, at normal speed up to SlowStart and slowly from there.
struct ReplayRepeat {
    static constexpr float DefaultSpeed = 0.4f;

    float From = 0, To = 0;
    float At = -1;  // negative: at To
    float Speed = DefaultSpeed;
    float SlowFrom = -1;                 // negative: at From
    ReplayShot Shot = ReplayShot::None;  // None keeps the camera
    int Truck = -1;
    ReplayTransitionType In = ReplayTransitionType::StingerLogo, Out = ReplayTransitionType::StingerLogo;
    float TransitionDuration = 0.8f;
    bool Enabled = true, Auto = false;

    float InsertAt() const { return At >= 0 ? At : To; }
    bool Plays() const { return Enabled && To - From > 0.1f && Speed > 0; }
    float SlowStart() const;
    float Duration() const { return Plays() ? Elapsed(To) : 0; }  // seconds of playback
    float Elapsed(float time) const;                              // the same, from From to that time
    float TimeAt(float elapsed) const;                            // the reverse
    float SpeedAt(float time) const { return time < SlowStart() ? 1 : Speed; }

    bool operator==(const ReplayRepeat&) const = default;
    static void Describe(engine::Type<ReplayRepeat>&);
};

struct ReplayCrowdKey {
    float Time = 0, Level = 0;

    bool operator==(const ReplayCrowdKey&) const = default;
    static void Describe(engine::Type<ReplayCrowdKey>&);
};

// The look of the broadcast graphics.
struct ReplayBranding {
    std::string Theme = {}, Style = {}, Logo = {}, LogoShape = {}, LogoFit = {};
    float LogoScale = 1;
    std::string LogoBacking = {}, SeriesName = {}, Ticker = {}, Handle = {};

    bool Equals(const ReplayBranding&) const;  // forgives rounding in the scale
    bool IsDefault() const { return Equals({}); }
    bool operator==(const ReplayBranding&) const = default;
    static void Describe(engine::Type<ReplayBranding>&);
};

struct ReplayExportLayers {
    bool Overlays = true, Captions = true, Voice = true, Music = true, Effects = true, Game = true, Crowd = true;
    bool Separate = false;  // a file for each layer, in place of one video

    bool operator==(const ReplayExportLayers&) const = default;
    static void Describe(engine::Type<ReplayExportLayers>&);
};

}  // namespace game
