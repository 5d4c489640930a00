#pragma once

#include "engine/scene/mesh.h"

// Small meshes for what wheels throw up, made by code.
namespace game::DustMeshes {

engine::MeshData BuildQuad();         // for a gob of mud; 1 m a side, seen from behind z
engine::MeshData BuildGrassTuft();    // with the soil at its roots, which has no texture coordinates
engine::MeshData BuildGrassStrand();  // a few blades

}  // namespace game::DustMeshes
