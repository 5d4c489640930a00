#include "game/replay/effects/screen_effects.h"

#include "engine/core/random.h"
#include "engine/render/material.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/easing.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game {
namespace {

using directing::Hash;
using directing::SmoothStep;
using Effect = ReplayEffectType;

constexpr float kEffectEase = 0.15f, kMinShatterSeconds = 0.3f;
constexpr float kPunchZoom = 0.18f, kShakeAmplitude = 0.02f, kShakeRate = 14;
constexpr float kFreezeZoomRate = 0.06f, kFreezeZoomMax = 0.15f, kFreezeDesaturate = 0.35f, kFreezeVignette = 0.3f;
constexpr float kCinemaAspect = 2.39f, kGrainFps = 30;

float Pulse(float since, float attack, float decay) {
    return since < attack ? since / attack : std::exp(-(since - attack) * decay);
}
float FlashPulse(float since) { return Pulse(since, 0.03f, 8); }
float Wobble(float x, float seed) { return (Noise(x, seed) - 0.5f) * 2; }

bool CameraSide(Effect type) { return type == Effect::DutchTilt || type == Effect::DollyZoom || type == Effect::FovPunch; }

float Evaluate(EffectStrengths& now, const ReplayEffectRegion& region, float since, float until) {
    switch (region.type) {
        case Effect::ZoomPunch: return Pulse(since, 0.05f, 6);
        case Effect::Flash: return FlashPulse(since);
        case Effect::ScreenCrack: now.crackStart = region.start; return SmoothStep(until / kEffectEase);
        case Effect::Shatter:
            now.shatterProgress = Clamp01(since / std::max(since + until, kMinShatterSeconds));
            if (!now.hold) now.hold = region;
            return 1;
        case Effect::Freeze: now.freezeSince = since, now.hold = region; return 1;
        default: return SmoothStep(std::min(since, until) / kEffectEase);
    }
}

// A shaking picture is zoomed in by so much that its edges never show.
Vec4 Warp(const EffectStrengths& fx, float aspect, float playback) {
    const float shake = fx[Effect::Shake] * kShakeAmplitude;
    const float zoom = fx[Effect::ZoomPunch] * kPunchZoom + shake * 2.7f * std::max(1.f, aspect) +
                       fx[Effect::Freeze] * std::min(fx.freezeSince * kFreezeZoomRate, kFreezeZoomMax);
    return {1 / (1 + zoom), 0, shake * Wobble(playback * kShakeRate, 0.3f),
            shake * aspect * Wobble(playback * kShakeRate, 5.1f)};
}

Vec4 SplitTone(Colour tint) {
    const float luma = 0.299f * tint.r + 0.587f * tint.g + 0.114f * tint.b;
    return Vec4{tint.r - luma, tint.g - luma, tint.b - luma, 0} * tint.a;
}

void SetGradeUniforms(Material& post, const Grade& grade) {
    static const Property kColorMul{"_ColorMul"}, kGradeA{"_GradeA"}, kGradeB{"_GradeB"}, kShadows{"_Shadows"},
        kHighlights{"_Highlights"};
    const float light = std::exp2(grade.exposure), warm = grade.temperature, magenta = 1 + 0.05f * grade.tint;
    post.Set(kColorMul, Vec4{light * (1 + 0.2f * warm) * magenta, light * (1 - 0.12f * grade.tint),
                             light * (1 - 0.25f * warm) * magenta, 1});
    post.Set(kGradeA, Vec4{grade.contrast, grade.saturation, grade.gamma, grade.bleach});
    post.Set(kGradeB, Vec4{grade.fade});
    post.Set(kShadows, SplitTone(grade.shadows)), post.Set(kHighlights, SplitTone(grade.highlights));
}

}  // namespace

EffectStrengths EvaluateEffects(const ReplayPlayer& player) {
    EffectStrengths now;
    const float t = player.CurrentTime();
    for (const ReplayEffectRegion& region : player.Edit().effects) {
        if (t < region.start || t >= region.end || region.intensity <= 0 || CameraSide(region.type) ||
            region.type > Effect::Freeze)
            continue;
        const float value = Evaluate(now, region, player.Heard(region.start), -player.Heard(region.end));
        now.strengths[int(region.type)] = std::max(now[region.type], value * Clamp01(region.intensity));
        now.any = true;
    }
    return now;
}

void SetPostUniforms(Material& post, const EffectStrengths& fx, const Grade& grade, float aspect, float playback,
                     bool highQuality, bool overlay) {
    static const Property kWarp{"_Warp"}, kA{"_FxA"}, kB{"_FxB"}, kC{"_FxC"}, kD{"_FxD"}, kE{"_FxE"}, kF{"_FxF"};
    static const Property kCrack{"_Crack"}, kClock{"_Clock"}, kQuality{"_Quality"}, kFlags{"_Flags"};
    using enum ReplayEffectType;
    const float freeze = fx[Freeze], crack = fx.crackStart;
    post.Set(kWarp, Warp(fx, aspect, playback));
    post.Set(kA, Vec4{fx[ChromaticAberration], fx[RadialBlur], fx[SpeedLines], fx[Glitch]});
    post.Set(kB, Vec4{fx[Vhs], fx[Scanlines], fx[Pixelate], fx[Fisheye]});
    post.Set(kC, Vec4{fx[Mirror], fx[Glow], fx[HeatHaze], fx[LightLeak]});
    post.Set(kD, Vec4{std::max(fx[BlackAndWhite], freeze * kFreezeDesaturate), fx[Sepia], fx[Invert], fx[Posterize]});
    post.Set(kE,
             Vec4{std::max(fx[Flash], freeze * FlashPulse(fx.freezeSince)),
                  std::max(0.f, 1 - aspect / kCinemaAspect) / 2 * fx[Letterbox],
                  std::max({fx[Vignette], grade.vignette, freeze * kFreezeVignette}), std::max(fx[FilmGrain], grade.grain)});
    post.Set(kF, Vec4{fx[Bloom], fx[LensDirt], fx[LensFlare], fx[ScreenCrack]});
    post.Set(kCrack,
             Vec4{0.5f + 0.35f * (Hash(crack) - 0.5f), 0.5f + 0.3f * (Hash(crack + 1) - 0.5f), 100 * Hash(crack + 2)});
    post.Set(kClock, Vec4{playback, std::floor(playback * kGrainFps)});
    post.Set(kQuality, Vec4{highQuality ? 16.f : 8.f});
    post.Set(kFlags, Vec4{float(!grade.ColourNeutral()), float(overlay), grade.comic});
    if (!grade.ColourNeutral()) SetGradeUniforms(post, grade);
    post.SetKeyword("EFFECTS", fx.any);
    post.SetKeyword("FINISH", fx.any || grade != Grade{});
}

}  // namespace game
