#pragma once

#include <optional>

#include "engine/core/maths.h"

namespace engine {
struct Collision;
struct ContactPoint;
}  // namespace engine

namespace game {

// How the own side slides along the other at a point, in m/s. Nothing when it is slow, or presses more than it slides.
std::optional<engine::Vec3> SlideAt(const engine::Collision&, const engine::ContactPoint&);

}  // namespace game
