#pragma once

#include <span>

namespace engine {

// Turns the sum of all sounds down where it would go beyond full scale, both ears alike, and lets it come back slowly. What
// is quieter stays as it is, to the bit. It adds no delay.
class Limiter {
public:
    static constexpr float kMost = 0.75f;  // not 1, since between two samples the wave may rise by another decibel

    void Apply(std::span<float> sound);  // two channels

private:
    float gain_ = 1;
};

}  // namespace engine
