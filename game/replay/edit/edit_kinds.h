#pragma once

#include <cstdint>

namespace engine {
template <class T> class Type;
}

// The choices of an edit list. Files hold their numbers: add at the end only.
namespace game {

// clang-format off
enum class ReplayCameraMode { Chase, Orbit, Free, TV, Cinematic, Keyframed };
enum class ReplayShot {
    None, Wide, Chase, LowLead, Air, Landing, Orbit, Impact, Aftermath, FlyBy, Drone, Cable, Onboard, TwoShot, Rival,
    Reveal, Tracking, Crowd,
};
enum class ReplayTransitionType : uint8_t {
    Cut, Fade, DipBlack, DipWhite, Flash, WipeLeft, WipeRight, WipeUp, WipeDown, PushLeft, PushRight, PushUp, PushDown,
    SlideLeft, SlideRight, ZoomIn, ZoomOut, CrossZoom, WhipPan, Spin, Swirl, Circle, Iris, Diamond, Clock, Blinds, Squares,
    Pixelate, Glitch, Burn, Ripple, Dreamy, LightLeak, Shatter, Doorway, Cube, StingerSwoosh, StingerLogo, StingerStripes,
    StingerChevrons,
};
enum class ReplayEffectType : uint8_t {
    Shake, ZoomPunch, Flash, ChromaticAberration, RadialBlur, SpeedLines, Glitch, Vhs, FilmGrain, Scanlines, Vignette,
    Letterbox, BlackAndWhite, Sepia, Invert, Pixelate, Fisheye, Mirror, Glow, Posterize, HeatHaze, LightLeak, ScreenCrack,
    Shatter, DepthOfField, TiltShift, MotionBlur, LensFlare, LensDirt, Bloom, DutchTilt, DollyZoom, FovPunch, Freeze,
};
enum class ReplayOverlayKind : uint8_t { Text, Image, Stat, Logo, Live, Board, Camera };
enum class ReplayOverlayAnim : uint8_t {
    None, Fade, Pop, SlideLeft, SlideRight, SlideUp, SlideDown, ZoomIn, ZoomOut, Bounce, Spin, Stamp, Typewriter, Wipe,
    Glitch, Drop, LetterPop, LetterWave, LetterDrop, LetterScatter, LetterSpin, LetterSlam,
};
enum class ReplayOverlayLoop : uint8_t {
    None, Pulse, Shake, Float, Wiggle, Swing, Flicker, Rainbow, Wave, Jitter, Bounce, Glow,
};
enum class ReplayAspect : uint8_t { Landscape, Portrait, Square };
// clang-format on

void Describe(engine::Type<ReplayCameraMode>&);
void Describe(engine::Type<ReplayShot>&);
void Describe(engine::Type<ReplayTransitionType>&);
void Describe(engine::Type<ReplayEffectType>&);
void Describe(engine::Type<ReplayOverlayKind>&);
void Describe(engine::Type<ReplayOverlayAnim>&);
void Describe(engine::Type<ReplayOverlayLoop>&);
void Describe(engine::Type<ReplayAspect>&);

}  // namespace game
