#pragma once

#include <cmath>

#include "game/framework/util/vectors.h"

// Tracks seen from above.
namespace KRBRacingLine {

class RacingLine;
struct TrackNode;

using engine::Vec3;
using VYRFramework::FlattenAndNormalize, VYRFramework::RemoveY;

inline float FlatDistance(Vec3 a, Vec3 b) { return Length(RemoveY(b - a)); }
inline float Alignment(Vec3 a, Vec3 b) { return Dot(FlattenAndNormalize(a), FlattenAndNormalize(b)); }

// Degrees; positive when `to` lies to the right.
inline float AngleSigned(Vec3 from, Vec3 to) { return VYRFramework::AngleSigned(RemoveY(from), RemoveY(to), Vec3::Up()); }
inline float FlatAngle(Vec3 a, Vec3 b) { return std::abs(AngleSigned(a, b)); }

}  // namespace KRBRacingLine

namespace game {
using KRBRacingLine::RacingLine, KRBRacingLine::TrackNode;
}
