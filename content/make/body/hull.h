#pragma once

#include <span>

#include "engine/scene/mesh.h"

namespace game::make {

// The convex hull around points, of at most 64 corners: a little smaller than the real one where that has more.
engine::MeshData Hull(std::span<const engine::Vec3> points);

}  // namespace game::make
