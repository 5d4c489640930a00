#pragma once

#include <cmath>

#include "game/framework/util/vectors.h"

// Tracks seen from above.
namespace game {

class RacingLine;
struct TrackNode;

using engine::Vec3;

inline float FlatDistance(Vec3 a, Vec3 b) { return Length(RemoveY(b - a)); }
inline float Alignment(Vec3 a, Vec3 b) { return Dot(FlattenAndNormalize(a), FlattenAndNormalize(b)); }

// Degrees; positive when `to` lies to the right.
inline float AngleSigned(Vec3 from, Vec3 to) { return AngleSigned(RemoveY(from), RemoveY(to), Vec3::Up()); }
inline float FlatAngle(Vec3 a, Vec3 b) { return std::abs(AngleSigned(a, b)); }

}  // namespace game
