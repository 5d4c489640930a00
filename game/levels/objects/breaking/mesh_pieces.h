#pragma once

#include <span>

#include "engine/scene/mesh.h"

namespace game {

// Splits each triangle into four. The original corners come first, in their old order.
engine::MeshData Subdivided(const engine::MeshData&);

// Copies these triangles, with the corners that they need.
engine::MeshData PieceOf(const engine::MeshData&, std::span<const uint32_t> indices);

}  // namespace game
