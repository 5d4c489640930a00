#pragma once

#include <span>

#include "engine/scene/mesh.h"

namespace game {

// Each triangle becomes four. The corners stay the first ones, in their order.
engine::MeshData Subdivided(const engine::MeshData&);

// Copies these triangles, with the corners that they need.
engine::MeshData PieceOf(const engine::MeshData&, std::span<const uint32_t> indices);

}  // namespace game
