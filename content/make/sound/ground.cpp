#include <cmath>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {

Samples Play(const Ground& ground) {
    const int count = int(ground.seconds * kRate);
    Samples sound(count);

    // Grains that reach beyond the end go on at the beginning: the loop has no seam.
    const int grains = int(ground.grains * ground.seconds), length = int(ground.grain * kRate);
    for (int grain = 0; grain < grains; grain++) {
        const int first = int(Dice(grain, ground.seed) * float(count));
        const float hertz = ground.low * std::pow(ground.high / ground.low, Dice(grain, ground.seed, 1));
        const float loud = std::pow(Dice(grain, ground.seed, 2), 3.f);
        for (int i = 0; i < 4 * length; i++)
            sound[(first + i) % count] +=
                loud * std::sin(kTurn * hertz * float(i) / kRate) * std::exp(-float(i) / float(length));
    }

    LowPass deep(ground.low), bright(ground.high);
    float phase = 0, drift = 0;
    for (int pass = 0; pass < 2; pass++) {
        Hiss hiss(ground.seed);
        for (int i = 0; i < count; i++) {
            const float noise = hiss();
            const float added = ground.rumble * 6 * deep(noise) + ground.hiss * (noise - bright(noise));
            // A squeal wanders a little, and comes back to where it began.
            drift = 0.02f * std::sin(kTurn * 3 * float(i) / float(count));
            phase += kTurn * std::round(ground.tone * ground.seconds) / ground.seconds * (1 + drift) / kRate;
            const float squeal = ground.tone > 0 ? 0.6f * std::sin(phase + 1.5f * std::sin(2 * phase)) : 0;
            if (pass == 1) sound[i] += added + squeal;
        }
    }
    return sound;
}

}  // namespace game::make
