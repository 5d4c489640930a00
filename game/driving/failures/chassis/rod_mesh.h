#pragma once

#include <optional>

#include "engine/scene/mesh.h"

// Bending and cutting the mesh of a rod, in its own space. A rod is whatever is longest along one axis.
namespace game::RodMesh {

engine::Vec3 LongAxis(engine::Vec3 size);  // the longest axis; x before y before z, where they are equal

// Slices it into equal sections, so that it can curve, and part along edges. With an odd number one cut is in the middle.
engine::MeshData SubdivideAlongAxis(const engine::MeshData&, int cuts);

// Bows it to one side (1 or -1) by 12 % of its length, and down by 6 %. Its ends stay. False: it has no length.
bool Bend(engine::MeshData&, float side);

struct Ends {
    engine::Vec3 near, far;  // the ends that are near to the rod's origin and far from it
};
Ends EndsOf(const engine::MeshData&);

struct Halves {
    engine::MeshData near, far;  // closed where they were cut
};
std::optional<Halves> Split(const engine::MeshData& subdivided);

}  // namespace game::RodMesh
