#include "game/replay/edit/edit_kinds.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

template <class E> void Numbered(Type<E>& t, std::initializer_list<Literal> names) {
    for (int number = 0; const Literal& name : names) t.Value(name, number++);
}

}  // namespace

void Describe(Type<ReplayCameraMode>& t) {
    Numbered(t.Name("Game.ReplayCameraMode"), {"Chase", "Orbit", "Free", "TV", "Cinematic", "Keyframed"});
}

void Describe(Type<ReplayShot>& t) {
    Numbered(t.Name("Game.ReplayShot"),
             {"None", "Wide", "Chase", "LowLead", "Air", "Landing", "Orbit", "Impact", "Aftermath", "FlyBy", "Drone",
              "Cable", "Onboard", "TwoShot", "Rival", "Reveal", "Tracking", "Crowd"});
}

void Describe(Type<ReplayTransitionType>& t) {
    Numbered(t.Name("Game.ReplayTransitionType"),
             {"Cut",        "Fade",          "DipBlack",    "DipWhite",       "Flash",          "WipeLeft", "WipeRight",
              "WipeUp",     "WipeDown",      "PushLeft",    "PushRight",      "PushUp",         "PushDown", "SlideLeft",
              "SlideRight", "ZoomIn",        "ZoomOut",     "CrossZoom",      "WhipPan",        "Spin",     "Swirl",
              "Circle",     "Iris",          "Diamond",     "Clock",          "Blinds",         "Squares",  "Pixelate",
              "Glitch",     "Burn",          "Ripple",      "Dreamy",         "LightLeak",      "Shatter",  "Doorway",
              "Cube",       "StingerSwoosh", "StingerLogo", "StingerStripes", "StingerChevrons"});
}

void Describe(Type<ReplayEffectType>& t) {
    Numbered(t.Name("Game.ReplayEffectType"), {"Shake",         "ZoomPunch",  "Flash",       "ChromaticAberration",
                                               "RadialBlur",    "SpeedLines", "Glitch",      "Vhs",
                                               "FilmGrain",     "Scanlines",  "Vignette",    "Letterbox",
                                               "BlackAndWhite", "Sepia",      "Invert",      "Pixelate",
                                               "Fisheye",       "Mirror",     "Glow",        "Posterize",
                                               "HeatHaze",      "LightLeak",  "ScreenCrack", "Shatter",
                                               "DepthOfField",  "TiltShift",  "MotionBlur",  "LensFlare",
                                               "LensDirt",      "Bloom",      "DutchTilt",   "DollyZoom",
                                               "FovPunch",      "Freeze"});
}

void Describe(Type<ReplayOverlayKind>& t) {
    Numbered(t.Name("Game.ReplayOverlayKind"), {"Text", "Image", "Stat", "Logo", "Live", "Board", "Camera"});
}

void Describe(Type<ReplayOverlayAnim>& t) {
    Numbered(t.Name("Game.ReplayOverlayAnim"),
             {"None",      "Fade",       "Pop",        "SlideLeft",     "SlideRight", "SlideUp",   "SlideDown", "ZoomIn",
              "ZoomOut",   "Bounce",     "Spin",       "Stamp",         "Typewriter", "Wipe",      "Glitch",    "Drop",
              "LetterPop", "LetterWave", "LetterDrop", "LetterScatter", "LetterSpin", "LetterSlam"});
}

void Describe(Type<ReplayOverlayLoop>& t) {
    Numbered(t.Name("Game.ReplayOverlayLoop"), {"None", "Pulse", "Shake", "Float", "Wiggle", "Swing", "Flicker", "Rainbow",
                                                "Wave", "Jitter", "Bounce", "Glow"});
}

void Describe(Type<ReplayAspect>& t) { Numbered(t.Name("Game.ReplayAspect"), {"Landscape", "Portrait", "Square"}); }

}  // namespace game
