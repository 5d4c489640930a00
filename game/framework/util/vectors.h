#pragma once

#include "engine/core/maths.h"

namespace game {

constexpr engine::Vec3 RemoveY(engine::Vec3 v) { return {v.x, 0, v.z}; }
inline engine::Vec3 FlattenAndNormalize(engine::Vec3 v) { return Normalise(RemoveY(v)); }  // zero, if it is upright

// How far `to` is turned from `from` about the axis, clockwise for whoever looks against it: -180 to 180 degrees.
inline float AngleSigned(engine::Vec3 from, engine::Vec3 to, engine::Vec3 axis) {
    return std::atan2(Dot(axis, Cross(from, to)), Dot(from, to)) / engine::kRadians;
}
// First projects the vectors onto the plane that the axis is perpendicular to.
inline float SignedAngleProjectedOnAxis(engine::Vec3 from, engine::Vec3 to, engine::Vec3 axis) {
    const engine::Vec3 normal = Normalise(axis);
    return AngleSigned(from - normal * Dot(from, normal), to - normal * Dot(to, normal), normal);
}

}  // namespace game
