#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace game {

// Where many trucks are heard, something crashes all the time and the crowd never rests. Each hit and each gasp is quieter
// there, or eight trucks would be louder than one.
struct SharedLoudness {
    static inline float share = 1;  // of their volume, that hits and the crowd keep

    // Each doubling takes 1.5 dB.
    static void Among(std::size_t trucks) { share = std::pow(float(std::max<std::size_t>(trucks, 1)), -0.25f); }
};

}  // namespace game
