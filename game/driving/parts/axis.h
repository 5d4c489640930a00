#pragma once

#include "engine/core/maths.h"

namespace game {

// Brings an axis from a template to length 1. If it is almost 0, gives the usual one.
inline engine::Vec3 AxisOr(engine::Vec3 given, engine::Vec3 usual) {
    return Dot(given, given) < 1e-6f ? usual : Normalise(given);
}

}  // namespace game
