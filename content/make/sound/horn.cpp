#include <algorithm>
#include <cmath>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

constexpr float kShortBlast = 0.17f;  // seconds, with the pause after it

// Adds one blast of a horn. Its pitch rises as the pressure builds up.
void AddBlast(Samples& sound, float from, float seconds, float hertz, const Horn& horn) {
    LowPass bell(horn.bright), wall(horn.bright), low(hertz / 2);
    float phase = 0;
    for (std::size_t i = std::size_t(from * kRate); i < std::min(sound.size(), std::size_t((from + seconds) * kRate)); i++) {
        const float t = float(i) / kRate - from, blown = Step(0, 0.02f, t) * Step(seconds, 0.75f * seconds, t);
        phase += hertz * (1 - 0.08f * std::exp(-t / 0.03f)) * std::pow(horn.glide, t / seconds) / kRate;
        phase -= std::floor(phase);
        const float reed = wall(bell(2 * phase - 1));
        sound[i] += blown * (reed - low(reed));
    }
}

}  // namespace

Samples Play(const Horn& horn) {
    Samples sound(std::size_t(kRate * horn.seconds));
    for (int blast = 0; blast < horn.blasts; blast++) {
        const float from = kShortBlast * float(blast),
                    seconds = blast + 1 < horn.blasts ? 0.8f * kShortBlast : horn.seconds - from;
        for (const float hertz : horn.notes)
            for (const float apart : {0.997f, 1.003f}) AddBlast(sound, from, seconds, hertz * apart, horn);
    }
    return sound;
}

}  // namespace game::make
