#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/core/shapes.h"

namespace game::make {

using engine::Vec3;

// Triangles without anything on them. Front faces wind clockwise, as everywhere.
struct Surface {
    std::vector<Vec3> points;
    std::vector<uint32_t> triangles;
    std::vector<uint8_t> kinds;  // for each triangle, what `kindAt` said
};

// The surface where `distance` is 0, in even triangles of about `cell` metres; edges and corners stay sharp. Both sides are
// equal: only x >= 0 is asked for. `kindAt` tells what a bit of surface is; those of kDropped are left out, and the border
// runs exactly along the edge.
struct Contour {
    static constexpr uint8_t kDropped = 255;

    std::function<float(Vec3)> distance;
    std::function<uint8_t(Vec3)> kindAt;
    engine::Bounds box;
    float cell = 0.07f;

    Surface Trace() const;
};

}  // namespace game::make
