#pragma once

#include "engine/assets/node.h"
#include "engine/render/image.h"
#include "engine/scene/mesh.h"

namespace game::make {

// Only the paint of the truck that a `.truck` recipe describes, laid out as on the texture that the game makes from its
// shape. `size`: the side in texels.
engine::Image PaintTruck(const engine::Node& recipe, int size);

engine::MeshData TruckShell(const engine::Node& recipe);  // the mesh that this paint belongs to

}  // namespace game::make
