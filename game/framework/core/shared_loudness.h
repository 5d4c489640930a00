#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace game {

// Where many trucks drive, something crashes all the time, the crowd never rests, and engines add up. Each is quieter there, or
// eight trucks would be louder than one.
struct SharedLoudness {
    static inline float share = 1;    // share of their volume that hits and the crowd keep
    static inline float engines = 1;  // the same for engines, which get less quiet, since players need to hear their own

    // Up to two trucks are as loud as ever, as in a drag race. From there on each doubling takes 2.7 dB, of engines 1.2 dB.
    static void Among(std::size_t trucks) {
        const float pairs = float(std::max<std::size_t>(trucks, 2)) / 2;
        share = std::pow(pairs, -0.45f), engines = std::pow(pairs, -0.2f);
    }
};

}  // namespace game
