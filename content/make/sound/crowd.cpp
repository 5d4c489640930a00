#include <algorithm>
#include <cmath>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

// One voice: pulses of the cords through two resonances of the mouth, in shouts with pauses between them.
void AddVoice(Samples& sound, const Crowd& crowd, int voice) {
    const int count = int(sound.size());
    const float pitch =
        (voice % 2 ? 130.f : 220.f) * (1 + 0.5f * crowd.excitement) * (0.8f + 0.4f * Dice(voice, crowd.seed));
    const float mouth[] = {600 + 300 * Dice(voice, crowd.seed, 1), 1100 + 700 * Dice(voice, crowd.seed, 2)};
    const int shouts = std::max(1, int(crowd.seconds * (0.7f + crowd.excitement)));
    for (int shout = 0; shout < shouts; shout++) {
        const int first = int(Dice(voice, shout, crowd.seed) * float(count));
        const int length = int(kRate * (0.4f + 0.9f * Dice(shout, voice, crowd.seed)));
        float phase = 0, low[2] = {}, high[2] = {};
        for (int i = 0; i < length; i++) {
            const float share = float(i) / float(length);
            const float slide = 1 + 0.25f * crowd.excitement * std::sin(kTurn / 2 * share);
            phase += pitch * slide / kRate;
            const float pulse = phase >= 1 ? 1.f : 0.f;
            phase -= std::floor(phase);
            float spoken = 0;
            for (int k = 0; k < 2; k++) {  // a state-variable filter
                const float f = 2 * std::sin(kTurn / 2 * mouth[k] / kRate);
                low[k] += f * high[k];
                high[k] += f * (pulse - low[k] - 0.12f * high[k]);
                spoken += high[k];
            }
            sound[(first + i) % count] += spoken * std::sin(kTurn / 2 * share) * (0.3f + 0.7f * Dice(voice, 9));
        }
    }
}

}  // namespace

Samples Play(const Crowd& crowd) {
    Samples sound(std::size_t(crowd.seconds * kRate));
    for (int voice = 0; voice < crowd.voices; voice++) AddVoice(sound, crowd, voice);
    // Thousands further away are only a roar.
    Level(sound, 0.2f, 1);
    LowPass far(900 + 1400 * crowd.excitement), deep(180);
    for (int pass = 0; pass < 2; pass++) {
        Hiss again(crowd.seed);
        for (float& x : sound) {
            const float roar = far(again());
            if (pass == 1) x += (0.5f + crowd.excitement) * (roar - deep(roar));
        }
    }
    return sound;
}

}  // namespace game::make
