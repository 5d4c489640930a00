#pragma once

#include <string_view>

#include "engine/scene/mesh.h"

namespace game {

// The triangles and quadrilaterals of a Wavefront OBJ file; larger faces, groups and materials are passed over. Corners are
// not shared. Throws ArgumentError for numbers that are none, and for files without a face.
engine::MeshData ReadObj(std::string_view text);

}  // namespace game
