#pragma once

#include <span>

#include "engine/scene/mesh.h"

namespace game {

// Adds these triangles of a mesh to another, with far fewer corners: all in one cube of the size `grain` move into one
// place. Surfaces that share no corners keep their own normals, colours and places in the texture, but no gaps open
// between them.
void AddCoarse(const engine::MeshData&, std::span<const uint32_t> indices, const engine::Mat4& place, float grain,
               engine::MeshData& into);

}  // namespace game
