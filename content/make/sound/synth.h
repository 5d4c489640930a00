#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/bytes.h"

// The building blocks of all sounds: one channel of floats, 48,000 a second.
namespace game::make {

using Samples = std::vector<float>;
inline constexpr int kRate = 48'000;
inline constexpr float kTurn = 6.2831853f;
inline constexpr float kAverage = 0.126f, kPeak = 0.89f;  // average and peak of every sound that is made: -18 and -1 dB

// Chance as a sound: -1 to 1. Equal seeds give equal noise.
class Hiss {
public:
    explicit Hiss(int seed) : state_(uint32_t(seed) * 77777u + 1) {}
    float operator()() {
        state_ = state_ * 1664525u + 1013904223u;
        return float(state_ >> 8) / 8388608.f - 1;
    }

private:
    uint32_t state_;
};

// Lets through what lies below a frequency; what it takes away is the sound minus this.
class LowPass {
public:
    explicit LowPass(float hertz);
    float operator()(float x) { return last_ += share_ * (x - last_); }

private:
    float share_, last_ = 0;
};

// A pipe that is open at one end, and throws a duller echo back.
class Pipe {
public:
    Pipe(float metres, float echo, float hertz);
    float operator()(float x);

private:
    Samples air_;
    std::size_t at_ = 0;
    float echo_;
    LowPass dull_;
};

void Fade(Samples&, int in, int out);             // over so many samples at the beginning and at the end
void Level(Samples&, float average, float peak);  // as loud as that on average, but never beyond the peak

engine::Bytes SoundFile(const Samples&, int channels = 1);  // .flac
engine::Bytes MusicFile(const Samples&, int channels);      // .ogg: long pieces

}  // namespace game::make
