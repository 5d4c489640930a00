#pragma once

#include <vector>

#include "engine/render/device/draw.h"

namespace engine {

class Mesh;

// A mesh on the graphics card, as it stands now: only what was edited is uploaded.
const device::Geometry& GeometryOf(const Mesh&);

// What the vertices of a mesh describe, as the shader's tag `Corners` says.
enum class CornersSay : uint8_t { Anything, Shape, Land };

// How few triangles stand for a mesh that is seen from afar.
struct Coarseness {
    uint8_t step = 0;  // the greater the distance, the higher; 0 is the mesh itself
    CornersSay corners = CornersSay::Anything;

    constexpr bool operator==(const Coarseness&) const = default;
};
Coarseness CoarsenessFor(float grain, CornersSay);  // `grain`: metres within which points count as one

struct CoarsePart {
    device::Buffer indices;
    std::vector<uint32_t> list;  // the triangles once more, as a list in normal memory
    int count = 0;
};
const CoarsePart* CoarseOf(const Mesh&, int part, Coarseness);  // nullptr: draw all of it

bool DrawnLately(const Mesh&, double seconds);
int64_t GeometryBytes();
void TidyGeometry();  // once a frame: forgets destroyed meshes before long

}  // namespace engine
