#pragma once

#include "content/make/arena/terrain.h"
#include "engine/scene/mesh.h"

namespace game::make {

// The ground as triangles: small where it bends or changes, large where it does not.
struct GroundMesh {
    engine::MeshData touched;  // what trucks drive on, within the barriers; has no normals and no uv
    engine::MeshData arena;    // the arena's ground as it is drawn, with the same triangles
    engine::MeshData land;     // the land around the arena
};
GroundMesh MakeGround(const Terrain&);

// Cuts the ground into squares of this size, so that a camera or a shadow needs only some of them.
std::vector<engine::MeshData> Tiles(const engine::MeshData& ground, float size);

}  // namespace game::make
