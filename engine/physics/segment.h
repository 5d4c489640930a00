#pragma once

#include "engine/physics/bullet.h"

namespace engine {

// Where a straight line between two points and a triangle come closest.
struct Approach {
    btVector3 onLine, onTriangle;
    float square = SIMD_INFINITY;  // square of the distance between the two
};
Approach ClosestPoints(const btVector3& from, const btVector3& to, const btVector3* corners);

}  // namespace engine
