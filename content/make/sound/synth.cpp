#include "content/make/sound/synth.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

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

engine::Bytes Wave(const Samples& sound) {
    static_assert(std::endian::native == std::endian::little);
    const uint32_t size = uint32_t(sound.size() * 2);
    struct {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t rest;
        char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        uint32_t length = 16;
        uint16_t plain = 1, channels = 1;
        uint32_t rate = kRate, bytes = kRate * 2;
        uint16_t frame = 2, bits = 16;
        char data[4] = {'d', 'a', 't', 'a'};
        uint32_t size;
    } head{.rest = 36 + size, .size = size};
    engine::Bytes file(sizeof head + size);
    std::memcpy(file.data(), &head, sizeof head);
    for (std::size_t i = 0; i < sound.size(); i++) {
        const int16_t sample = int16_t(engine::RoundToInt(std::clamp(sound[i], -1.f, 1.f) * 32767));
        std::memcpy(file.data() + sizeof head + 2 * i, &sample, 2);
    }
    return file;
}

}  // namespace game::make
