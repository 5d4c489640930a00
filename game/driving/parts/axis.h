#pragma once

#include "engine/core/maths.h"

namespace game {

// An axis that a template gives, of length 1. One that is next to nothing means the usual one.
inline engine::Vec3 AxisOr(engine::Vec3 given, engine::Vec3 usual) {
    return Dot(given, given) < 1e-6f ? usual : Normalise(given);
}

}  // namespace game
