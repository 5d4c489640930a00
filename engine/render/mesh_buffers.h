#pragma once

#include "engine/render/device/draw.h"

namespace engine {

class Mesh;

// A mesh on the graphics card, as it stands now: only what was edited is uploaded.
const device::Geometry& GeometryOf(const Mesh&);

bool DrawnLately(const Mesh&, double seconds);
int64_t GeometryBytes();
void TidyGeometry();  // once a frame: forgets destroyed meshes

}  // namespace engine
