#include <algorithm>
#include <cmath>

#include "content/make/noise.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

// From the first value to the second, fast at first.
float Along(Vec2 range, float share) { return range.x + (range.y - range.x) * std::pow(Clamp01(share), 0.7f); }

// The pressure of one beat: up at once, then away. A labouring engine beats harder and shorter.
float Beat(float since, float load) {
    const float lasts = 0.3f + 0.2f * (1 - load);
    return since > 0 ? std::exp(-3 * since / lasts) * std::sin(std::min(1.f, since / 0.06f) * kTurn / 4) : 0;
}

// What one ear gets.
class Ear {
public:
    float operator()(float y, float load) {
        y -= rumble_(y);
        y = std::tanh(y * (1.1f + 1.6f * load));
        return again_(muffled_(y)) + 0.8f * body_(y);
    }

private:
    LowPass rumble_{35}, body_{140}, muffled_{2200}, again_{3800};
};

}  // namespace

Samples Play(const Motor& motor) {
    const bool loops = motor.rpm.x == motor.rpm.y;
    const float turns = motor.rpm.x / 120;  // a second; each is two of the shaft
    const float seconds = loops ? std::round(turns * motor.seconds) / turns : motor.seconds;
    Samples sound(2 * std::size_t(std::lround(seconds * kRate)));

    Pipe left(motor.pipes.x, 0.62f, 2600), right(motor.pipes.y, 0.62f, 2500);
    LowPass air(900);
    Ear ears[2];
    // A loop is played twice, and the second pass kept: so its echoes run over the seam.
    for (int pass = loops ? 0 : 1; pass < 2; pass++) {
        Hiss hiss(motor.seed);
        double turned = 0;
        for (std::size_t i = 0; i < sound.size(); i += 2) {
            const float share = float(i) / float(sound.size()) / motor.rise;
            const float load = Along(motor.load, share);
            turned += Along(motor.rpm, share) / 120 / kRate;
            const double beats = turned * motor.cylinders;
            const int beat = int(beats) % motor.cylinders, turn = int(turned) % 97;
            const float since = float(beats - std::floor(beats));

            const float uneven = motor.rough * (Dice(turn, beat, motor.seed) - 0.5f) * (1.4f - load);
            const float strength = (0.55f + 0.75f * load) * (1 + 0.16f * (Dice(beat, 11, motor.seed) - 0.5f) + uneven);
            float fired = Beat(since + 0.3f * uneven, load) * strength;
            fired += fired * hiss() * (0.2f + 0.3f * load);
            // The banks fire unevenly, as on an engine with a cross-plane shaft.
            const bool toLeft = (0b01101001 >> (beat % 8)) & 1;
            const float exhausts[] = {left(toLeft ? fired : 0), right(toLeft ? 0 : fired)};

            const float suck = std::pow(std::sin(kTurn / 2 * since), 2.f);
            const float intake = air(hiss()) * (0.25f + 0.9f * load) * (0.35f + 0.65f * suck);
            const float whine = motor.blower * load *
                                (0.05f * std::sin(kTurn * float(std::fmod(turned * 22, 1))) +
                                 0.03f * std::sin(kTurn * float(std::fmod(turned * 44, 1))));
            for (std::size_t side = 0; side < 2; side++) {
                const float heard = 1.35f * exhausts[side] + 0.85f * exhausts[1 - side];
                sound[i + side] = ears[side](heard + 0.5f * intake + whine, load);
            }
        }
    }
    if (!loops) Fade(sound, 400, 6000);
    return sound;
}

}  // namespace game::make
