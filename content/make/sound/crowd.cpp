#include <algorithm>
#include <cmath>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

// Adds one voice: pulses of the vocal cords, filtered by two resonances of the mouth, in shouts with pauses between them.
void AddVoice(Samples& sound, const Crowd& crowd, int voice) {
    const int count = int(sound.size());
    const float pitch =
        (voice % 2 ? 130.f : 220.f) * (1 + 0.5f * crowd.excitement) * (0.8f + 0.4f * Dice(voice, crowd.seed));
    const float mouth[] = {600 + 300 * Dice(voice, crowd.seed, 1), 1100 + 700 * Dice(voice, crowd.seed, 2)};
    const int shouts = crowd.groans ? 1 : std::max(1, int(crowd.seconds * (0.7f + crowd.excitement)));
    for (int shout = 0; shout < shouts; shout++) {
        const int first = int(Dice(voice, shout, crowd.seed) * float(count) * (crowd.groans ? 0.12f : 1));
        const int length = int(kRate * (0.4f + 0.9f * Dice(shout, voice, crowd.seed))) + (crowd.groans ? count / 3 : 0);
        float phase = 0, low[2] = {}, high[2] = {};
        for (int i = 0; i < length; i++) {
            const float share = float(i) / float(length);
            const float slide =
                crowd.groans ? 1.2f - 0.45f * share : 1 + 0.25f * crowd.excitement * std::sin(kTurn / 2 * share);
            phase += pitch * slide / kRate;
            const float pulse = phase >= 1 ? 1.f : 0.f;
            phase -= std::floor(phase);
            float spoken = 0;
            for (int k = 0; k < 2; k++) {  // a state-variable filter
                const float f = kTurn * mouth[k] / kRate;
                low[k] += f * high[k];
                high[k] += f * (pulse - low[k] - 0.6f * high[k]);
                spoken += high[k];
            }
            sound[(first + i) % count] += spoken * std::sin(kTurn / 2 * share) * (0.3f + 0.7f * Dice(voice, 9));
        }
    }
}

// Adds clapping hands. Each pair has its own pitch and speed.
void AddClapping(Samples& sound, const Crowd& crowd) {
    for (int hands = 0; hands < crowd.voices; hands++) {
        const float every = 0.2f + 0.14f * Dice(hands, crowd.seed, 3), loud = 0.15f + 0.9f * std::pow(Dice(hands, 4), 3.f);
        Hiss hiss(hands + crowd.seed);
        LowPass top(1400 + 2200 * Dice(hands, 5)), bottom(700);
        for (float at = 0.4f + 1.2f * Dice(hands, 6); at < crowd.seconds - 0.05f; at += every * (1 + 0.1f * hiss())) {
            float left = loud;
            for (std::size_t i = std::size_t(at * kRate); left > 0.01f; i++, left *= 0.996f) {
                const float x = top(hiss());
                sound[i] += left * (x - bottom(x));
            }
        }
    }
}

void AddWhistles(Samples& sound, const Crowd& crowd) {
    for (int whistle = 0; whistle < int(9 * crowd.excitement); whistle++) {
        const int length = int(kRate * (0.35f + 0.6f * Dice(whistle, crowd.seed, 7)));
        const int first = int(0.6f * Dice(whistle, crowd.seed, 8) * float(sound.size()));
        const float hertz = 1900 + 900 * Dice(whistle, crowd.seed, 9);
        float phase = 0;
        for (int i = 0; i < length && first + i < int(sound.size()); i++) {
            const float share = float(i) / float(length), swell = Step(0, 0.2f, share) * Step(1, 0.7f, share);
            phase = std::fmod(phase + kTurn * hertz * (0.75f + 0.25f * swell) / kRate, kTurn);
            sound[std::size_t(first + i)] += 0.07f * swell * std::sin(phase);
        }
    }
}

// Fades the sound in and out. `rise` and `fall` are shares of its length.
void Shape(Samples& sound, float rise, float fall, float loudness = 1) {
    for (std::size_t i = 0; i < sound.size(); i++) {
        const float share = float(i) / float(sound.size());
        sound[i] *= Step(0, rise, share) * Step(1, fall, share) * loudness;
    }
}

void Cheer(Samples& sound, const Crowd& crowd) {
    Shape(sound, 0.07f, 0.2f, crowd.shouts);
    AddClapping(sound, crowd);  // outlasts the voices
    AddWhistles(sound, crowd);
    Shape(sound, 0.01f, 0.55f);
}

}  // namespace

Samples Play(const Crowd& crowd) {
    Samples sound(std::size_t(crowd.seconds * kRate));
    for (int voice = 0; voice < crowd.voices; voice++) AddVoice(sound, crowd, voice);
    // People further away are only heard as a roar.
    Level(sound, 0.2f, 1);
    LowPass far(900 + 1400 * crowd.excitement), deep(180);
    for (int pass = 0; pass < 2; pass++) {
        Hiss again(crowd.seed);
        for (float& x : sound) {
            const float roar = far(again());
            if (pass == 1) x += (0.5f + crowd.excitement) * (roar - deep(roar));
        }
    }
    if (crowd.cheers) Cheer(sound, crowd);
    if (crowd.groans) Shape(sound, 0.15f, 0.3f);
    // Air muffles the sound. The filters first run over all of it once, so that a loop has no seam.
    LowPass air(2400), moreAir(3200);
    for (const float x : sound) moreAir(air(x));
    for (float& x : sound) x = moreAir(air(x));
    return sound;
}

}  // namespace game::make
