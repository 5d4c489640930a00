#pragma once

#include "content/make/arena/terrain.h"
#include "engine/scene/mesh.h"

namespace game::make {

// The ground as triangles: small where it bends or changes, large where it does not.
struct GroundMesh {
    engine::MeshData touched;  // within the barriers, what trucks drive on: without normals and uv
    engine::MeshData arena;    // the same triangles, as they are drawn
    engine::MeshData land;     // the land around the arena
};
GroundMesh MakeGround(const Terrain&);

// Cuts the ground into squares of this size, so that a camera or a shadow needs only some of them.
std::vector<engine::MeshData> Tiles(const engine::MeshData& ground, float size);

}  // namespace game::make
