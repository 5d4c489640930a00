#include <algorithm>
#include <cmath>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

void AddThud(Samples& sound, const Struck& thing) {
    Hiss hiss(thing.seed);
    LowPass dull(900 + thing.hard * 7000);
    for (std::size_t i = 0; i < sound.size(); i++)
        sound[i] += 1.2f * dull(hiss()) * std::exp(-float(i) / kRate * (60 - 35 * thing.size));
}

// Something heavy comes down: the ground gives way at once, and stops it.
void AddBlow(Samples& sound, const Struck& thing) {
    if (thing.blow == 0) return;
    Hiss hiss(thing.seed + 1);
    LowPass earth(260), moreEarth(500);
    float phase = 0;
    for (std::size_t i = 0; i < sound.size(); i++) {
        const float t = float(i) / kRate;
        phase += kTurn * thing.blow * (1 + 1.5f * std::exp(-t * 30)) / kRate;
        const float body = std::sin(phase + 0.6f * std::sin(phase)) * std::exp(-t * 9);
        const float ground = moreEarth(earth(hiss())) * std::exp(-t * 22);
        sound[i] += (3 * body + 14 * ground) * std::min(1.f, float(i) / 90);
    }
}

// Things don't ring in tune: the higher a tone, the further it lies off, and the sooner it dies.
void AddTones(Samples& sound, const Struck& thing) {
    for (int tone = 0; tone < thing.tones; tone++) {
        const float step = 1 + 0.47f * float(tone) + 0.3f * Dice(tone, thing.seed);
        const float hertz = (90 + 60 * (1 - thing.size)) * std::pow(step, 1.18f + 0.2f * thing.hard);
        if (hertz > 12000) break;
        const float dies = (5 + hertz * 0.0035f * (2 - thing.ring)) / (0.35f + thing.ring);
        const float loud = 0.5f / std::sqrt(float(tone) + 1) * (0.5f + Dice(thing.seed, tone));
        float phase = 0;
        for (std::size_t i = 0; i < sound.size(); i++) {
            const float t = float(i) / kRate;
            phase += kTurn * hertz * (1 + 0.02f * std::exp(-t * 30)) / kRate;
            sound[i] += loud * std::sin(phase) * std::exp(-t * dies) * std::min(1.f, float(i) / 30);
        }
    }
}

void AddDebris(Samples& sound, const Struck& thing) {
    for (int piece = 0; piece < int(thing.debris * 26); piece++) {
        const float at = 0.03f + 0.8f * std::pow(Dice(piece, thing.seed, 5), 1.6f);
        const float hertz = 700 + 5200 * Dice(piece, thing.seed, 6);
        const std::size_t first = std::size_t(at * kRate);
        for (std::size_t i = first; i < std::min(sound.size(), first + 4000); i++) {
            const float t = float(i - first) / kRate;
            sound[i] += 0.14f * std::sin(kTurn * hertz * t) * std::exp(-t * 90) * (1 - at);
        }
    }
}

}  // namespace

Samples Play(const Struck& thing) {
    Samples sound(std::size_t(kRate * (0.5f + 1.6f * thing.ring)));
    AddThud(sound, thing);
    AddBlow(sound, thing);
    AddTones(sound, thing);
    AddDebris(sound, thing);
    Level(sound, 10, 1.8f);
    for (float& x : sound) x = std::tanh(x);
    Fade(sound, 0, 2000);
    return sound;
}

}  // namespace game::make
