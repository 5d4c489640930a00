#pragma once

#include <cmath>

#include "engine/core/maths.h"

// Tracks seen from above.
namespace KRBRacingLine {

using engine::Vec3;

constexpr Vec3 RemoveY(Vec3 v) { return {v.x, 0, v.z}; }
inline Vec3 FlattenAndNormalize(Vec3 v) { return Normalise(RemoveY(v)); }
inline float FlatDistance(Vec3 a, Vec3 b) { return Length(RemoveY(b - a)); }
inline float Alignment(Vec3 a, Vec3 b) { return Dot(FlattenAndNormalize(a), FlattenAndNormalize(b)); }

// Degrees; positive when `to` lies to the right.
inline float AngleSigned(Vec3 from, Vec3 to) {
    return std::atan2(from.z * to.x - from.x * to.z, from.x * to.x + from.z * to.z) / engine::kRadians;
}
inline float FlatAngle(Vec3 a, Vec3 b) { return std::abs(AngleSigned(a, b)); }

}  // namespace KRBRacingLine

namespace game {
using namespace KRBRacingLine;
}
