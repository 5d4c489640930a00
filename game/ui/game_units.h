#pragma once

#include "engine/core/maths.h"

namespace game {

// Distances as the player counts them.
struct GameUnits {
    static inline bool imperial = false;

    static int DistanceFromMetres(float metres) { return engine::RoundToInt(imperial ? metres * 3.28084f : metres); }
    static const char* DistanceLabel() { return imperial ? "FT" : "M"; }
};

}  // namespace game
