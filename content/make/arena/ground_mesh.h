#pragma once

#include "content/make/arena/terrain.h"
#include "engine/scene/mesh.h"

namespace game::make {

// The ground as triangles: small where it bends or changes, large where it does not.
struct GroundMesh {
    engine::MeshData arena;  // within the barriers
    engine::MeshData land;   // around it
};
GroundMesh MakeGround(const Terrain&);

}  // namespace game::make
