#pragma once

#include "engine/render/device/draw.h"

namespace engine {

class Mesh;

// A mesh on the graphics card, as it stands now: only what was edited is uploaded.
const device::Geometry& GeometryOf(const Mesh&);

// A part of a mesh with fewer triangles, for those who see it from afar. Coarseness grows from 1, where a few centimetres
// count as one point; 0 is the mesh itself.
struct CoarsePart {
    device::Buffer indices;
    int count = 0;
};
int CoarsenessFor(float grain);                                     // metres that count as one point
const CoarsePart* CoarseOf(const Mesh&, int part, int coarseness);  // nullptr: draw all of it

bool DrawnLately(const Mesh&, double seconds);
int64_t GeometryBytes();
void TidyGeometry();  // once a frame: forgets destroyed meshes

}  // namespace engine
