#include "game/replay/overlay/animation.h"

#include <numbers>

#include "game/replay/overlay/vocabulary.h"

using namespace engine;

namespace game::overlays {
namespace {

using Anim = ReplayOverlayAnim;
using Loop = ReplayOverlayLoop;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kInDuration = 0.35f, kOutDuration = 0.3f, kWipeInDuration = 1.1f, kWipeOutDuration = 0.25f;
constexpr float kShardGrow = 0.1f, kShardStub = 0.12f;
constexpr float kMaxStagger = 0.045f, kMaxLetterSpread = 1;

float LetterTime(Anim anim) { return anim == Anim::Typewriter ? 0.07f : 0.3f; }

// Jumps to another value between -0.5 and 0.5, `rate` times a second.
float Jolt(int seed, float t, float rate) { return Hash(seed, TruncateToInt(std::floor(rate * t))) - 0.5f; }

float OutBounce(float t) {
    const auto arc = [&](float middle, float top) { return 7.5625f * (t - middle / 2.75f) * (t - middle / 2.75f) + top; };
    return t < 1 / 2.75f      ? arc(0, 0)
           : t < 2 / 2.75f    ? arc(1.5f, 0.75f)
           : t < 2.5f / 2.75f ? arc(2.25f, 0.9375f)
                              : arc(2.625f, 0.984375f);
}

// Lets a graphic come down like a stamp, from `from` times its size.
void Stamp(float p, Pose& pose, float from) {
    const float falling = p / 0.55f;
    pose.scale *= falling < 1 ? Lerp(from, 0.9f, falling * falling) : Lerp(0.9f, 1, OutBack((p - 0.55f) / 0.45f));
    pose.rotation -= std::max(1 - falling, 0.f) * 10;
    pose.alpha *= Clamp01(4 * p);
}

void Glitch(float torn, Pose& pose, int seed, float age) {
    pose.offset += Vec2{Jolt(seed, age, 30) * 90, Jolt(seed + 1, age, 30) * 24} * torn;
    pose.scale.x *= 1 + Jolt(seed + 2, age, 30) * 0.3f * torn;
    if (Jolt(seed + 3, age, 30) + 0.5f <= 0.6f * torn) pose.alpha *= 0.2f;
    pose.glitch = std::max(pose.glitch, torn);
}

void Drop(float p, Pose& pose) {
    const float falling = std::min(p / 0.65f, 1.f), landed = Clamp01((p - 0.65f) / 0.35f),
                squash = (1 - landed) * std::sin(kPi * landed);
    pose.offset.y -= (1 - falling * falling) * 0.6f * ReferenceHeight;
    pose.scale = pose.scale * Vec2{1 + 0.2f * squash, 1 - 0.3f * squash};
    pose.alpha *= Clamp01(4 * p);
}

void Whole(Anim anim, float p, Pose& pose, float frameWidth, int seed, float age) {
    if (p >= 1) return;
    const float e = OutCubic(p), away = 1 - e;
    const auto fade = [&](float haste) { pose.alpha *= Clamp01(haste * p); };
    switch (anim) {
        case Anim::Fade: return fade(1);
        case Anim::Pop: pose.scale *= OutBack(p); return fade(4);
        case Anim::SlideLeft: pose.offset.x += away * 0.6f * frameWidth; return fade(3);
        case Anim::SlideRight: pose.offset.x -= away * 0.6f * frameWidth; return fade(3);
        case Anim::SlideUp: pose.offset.y += away * ReferenceHeight / 2; return fade(3);
        case Anim::SlideDown: pose.offset.y -= away * ReferenceHeight / 2; return fade(3);
        case Anim::ZoomIn: pose.scale *= Lerp(0.2f, 1, e); return fade(1);
        case Anim::ZoomOut: pose.scale *= Lerp(2.6f, 1, e); return fade(1);
        case Anim::Bounce: pose.offset.y -= (1 - OutBounce(p)) * 0.45f * ReferenceHeight; return fade(5);
        case Anim::Spin: pose.rotation -= away * 360, pose.scale *= e; return fade(3);
        case Anim::Stamp: return Stamp(p, pose, 2.6f);
        case Anim::Glitch: return Glitch(1 - p, pose, seed, age);
        case Anim::Drop: return Drop(p, pose);
        default: return;
    }
}

void WholeLoop(Loop loop, float amount, float t, Pose& pose, int seed) {
    switch (loop) {
        case Loop::Pulse: pose.scale *= 1 + 0.06f * amount * std::sin(2.4f * kPi * t); break;
        case Loop::Shake: pose.offset += Vec2{Jolt(seed, t, 30), Jolt(seed + 1, t, 30)} * (14 * amount); break;
        case Loop::Float: pose.offset.y += std::sin(kPi * t) * 12 * amount; break;
        case Loop::Wiggle: pose.rotation += std::sin(6 * kPi * t) * 4 * amount; break;
        case Loop::Swing: pose.rotation += std::sin(1.2f * kPi * t) * 9 * amount; break;
        case Loop::Flicker: pose.alpha *= Jolt(seed, t, 12) + 0.5f <= 0.2f ? 1 - 0.7f * amount : 1; break;
        default: break;
    }
}

void Letter(Anim anim, float p, Pose& pose, int index, int seed) {
    if (p >= 1) return;
    const float e = OutCubic(p), away = 1 - e;
    const auto fade = [&](float haste) { pose.alpha *= Clamp01(haste * p); };
    const auto thrown = [&](int which) { return (Hash(seed, 3 * index + which) - 0.5f) * away; };
    switch (anim) {
        case Anim::Typewriter: pose.scale *= Lerp(1.4f, 1, e), pose.alpha *= p > 0; return;
        case Anim::LetterPop: return Whole(Anim::Pop, p, pose, 0, seed, 0);
        case Anim::LetterWave: pose.offset.y += away * 70 - std::sin(kPi * p) * 30; return fade(3);
        case Anim::LetterDrop: pose.offset.y -= (1 - OutBounce(p)) * 320; return fade(4);
        case Anim::LetterScatter:
            pose.offset += {thrown(0) * 700, thrown(1) * 460}, pose.rotation += thrown(2) * 540;
            return fade(2);
        case Anim::LetterSpin: return Whole(Anim::Spin, p, pose, 0, seed, 0);
        case Anim::LetterSlam: return Stamp(p, pose, 3.2f);
        default: return;
    }
}

void LetterLoop(Loop loop, float amount, float t, Pose& pose, int index, int seed) {
    const auto jolt = [&](int which) { return Jolt(seed + 5 * index + which, t, 20) * amount; };
    if (loop == Loop::Wave) pose.offset.y += std::sin(6 * t - 0.55f * index) * 14 * amount;
    if (loop == Loop::Jitter) pose.offset += Vec2{jolt(0), jolt(1)} * 8, pose.rotation += jolt(2) * 10;
    if (loop == Loop::Bounce) pose.offset.y -= std::abs(std::sin(5 * t - 0.35f * index)) * 20 * amount;
}

}  // namespace

float Hash(int seed, int n) {
    uint32_t x = uint32_t(seed) * 0x9E3779B1 ^ uint32_t(n) * 0x85EBCA77;
    x = (x ^ x >> 15) * 0x2C1B3C6D;
    x = (x ^ x >> 12) * 0x297A2D39;
    return float((x & 0xFFFFFF) ^ x >> 15) / 16777216;
}

bool IsLetterAnim(Anim anim) { return anim == Anim::Typewriter || anim >= Anim::LetterPop; }

bool UsesLetters(const ReplayOverlay& o) {
    return IsLetterAnim(o.in) || IsLetterAnim(o.out) || o.loop == Loop::Wave || o.loop == Loop::Jitter ||
           o.loop == Loop::Bounce;
}

Phases::Phases(const ReplayOverlay& o, int letters, float age, float left)
    : age(age), left(left), stagger(letters >= 2 ? std::min(kMaxLetterSpread / float(letters - 1), kMaxStagger) : 0) {
    const auto progress = [&](Anim anim, float seconds, float whole) {
        return anim == Anim::None
                   ? 1
                   : Clamp01(seconds / (IsLetterAnim(anim) ? LetterTime(anim) + float(letters - 1) * stagger : whole));
    };
    in = progress(o.in, age, o.in == Anim::Wipe ? kWipeInDuration : kInDuration);
    out = progress(o.out, left, o.out == Anim::Wipe ? kWipeOutDuration : kOutDuration);
}

Pose WholePose(const ReplayOverlay& o, const Phases& now, float frameWidth, int seed) {
    Pose pose;
    Whole(o.in, now.in, pose, frameWidth, seed, now.age);
    Whole(o.out, now.out, pose, frameWidth, seed, now.age);
    WholeLoop(o.loop, now.Settled(), now.age, pose, seed);
    return pose;
}

// The letter that comes in last goes out first.
Pose LetterPose(const ReplayOverlay& o, const Phases& now, int letter, int letters, int seed) {
    Pose pose;
    Letter(o.in, Clamp01((now.age - now.stagger * letter) / LetterTime(o.in)), pose, letter, seed);
    Letter(o.out, Clamp01((now.left - now.stagger * (letters - 1 - letter)) / LetterTime(o.out)), pose, letter, seed);
    LetterLoop(o.loop, now.Settled(), now.age, pose, letter, seed);
    return pose;
}

WipeState WipeOf(const ReplayOverlay& o, const Phases& now) {
    WipeState wipe;
    if (o.in == Anim::Wipe) {
        wipe.reveal = wipe.shardFrom = InOutCubic(Clamp01((now.age - kShardTime) / (kWipeInDuration - kShardTime)));
        const float stub = kShardStub * OutCubic(Clamp01(now.age / kShardGrow));
        wipe.shardTo = Lerp(stub, 1, OutCubic(Clamp01((now.age - kShardGrow) / (kShardTime - kShardGrow))));
    }
    if (o.out == Anim::Wipe) wipe.reveal = std::min(wipe.reveal, OutCubic(now.out));
    return wipe;
}

}  // namespace game::overlays
