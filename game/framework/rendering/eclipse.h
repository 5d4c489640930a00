#pragma once

#include <array>
#include <utility>

#include "engine/render/light.h"

namespace game {

// Switches off all suns while it lives, for pictures that look the same in every scene. Turn on the picture's own sun after
// it: otherwise, all would shine on the same thing, and bleach it.
class Eclipse {
public:
    Eclipse() {
        for (Dimmed& one : dimmed_)
            if ((one.sun = engine::Lighting::Sun())) one.intensity = std::exchange(one.sun->intensity, 0);
    }
    Eclipse(const Eclipse&) = delete;
    ~Eclipse() {
        for (const Dimmed& one : dimmed_)
            if (one.sun) one.sun->intensity = one.intensity;
    }

private:
    struct Dimmed {
        engine::Light* sun = nullptr;
        float intensity = 0;
    };
    std::array<Dimmed, 4> dimmed_;  // more than any scene has
};

}  // namespace game
