#include "content/make/sound/synth.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "engine/audio/sound_file.h"
#include "engine/core/maths.h"

namespace game::make {

static constexpr float kSoundSpeed = 343;  // m/s

LowPass::LowPass(float hertz) : share_(1 - std::exp(-kTurn * hertz / kRate)) {}

Pipe::Pipe(float metres, float echo, float hertz)
    : air_(std::max(2, int(2 * metres / kSoundSpeed * kRate))), echo_(echo), dull_(hertz) {}

float Pipe::operator()(float x) {
    const float back = air_[at_];
    air_[at_] = x - echo_ * dull_(back);
    at_ = (at_ + 1) % air_.size();
    return back + 0.3f * x;
}

void Fade(Samples& sound, int in, int out) {
    const int count = int(sound.size());
    for (int i = 0; i < std::min(in, count); i++) sound[i] *= float(i) / float(in);
    for (int i = 0; i < std::min(out, count); i++) sound[count - 1 - i] *= float(i) / float(out);
}

void Level(Samples& sound, float average, float peak) {
    double power = 0;
    float highest = 1e-6f;
    for (float x : sound) power += double(x) * x, highest = std::max(highest, std::abs(x));
    const float now = float(std::sqrt(power / std::max<std::size_t>(sound.size(), 1)));
    const float factor = std::min(average / std::max(now, 1e-6f), peak / highest);
    for (float& x : sound) x *= factor;
}

static engine::Sound Rounded(const Samples& samples, int channels) {
    engine::Sound sound{.channels = channels, .rate = kRate, .samples = {}};
    for (const float x : samples) sound.samples.push_back(int16_t(engine::RoundToInt(std::clamp(x, -1.f, 1.f) * 32767)));
    return sound;
}
engine::Bytes SoundFile(const Samples& samples, int channels) { return PackSound(Rounded(samples, channels)); }
engine::Bytes MusicFile(const Samples& samples, int channels) { return PackMusic(Rounded(samples, channels), 0.6f); }

}  // namespace game::make
