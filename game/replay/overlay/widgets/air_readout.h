#pragma once

#include <map>
#include <optional>
#include <vector>

#include "game/replay/director/footage.h"

namespace game::overlays {

// How high a truck flies over the ground that is under it. Each jump is measured once.
class AirReadout {
public:
    struct Heights {
        float now, peak;  // metres; after the landing both are the peak

        bool operator==(const Heights&) const = default;
    };

    // nothing: the truck has been on the ground for a while
    std::optional<Heights> At(const directing::Footage&, int truck, float t);

private:
    struct Jump {
        float rideHeight;
        std::vector<std::pair<int, float>> peaks;  // for each sample, the highest peak up to it

        float PeakAt(int sample) const;
    };

    static std::optional<Jump> Measure(const directing::Footage&, int truck, int takeOff);

    std::map<std::pair<int, int>, std::optional<Jump>> jumps_;  // by truck and take-off
};

}  // namespace game::overlays
