#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/physics/four.h"
#include "engine/physics/shapes.h"

// Rays and gaps between single shapes.
namespace engine {

struct RayHit {
    float share = 1;             // share of the way between the two points at which the ray hits
    btVector3 normal{0, 0, 0};   // in the shape's space, of any length, to either side of a surface
    int triangle = -1;           // if a surface was hit: the triangle's index among those that were baked
    btVector3 weights{0, 0, 0};  // the shares of the triangle's corners in the point
};

// Casts a ray from one point to another, both in the shape's space. This is exact, while Bullet's own rays step towards the
// shape and miss by a little. Returns true if the ray meets the shape before `hit`, which is then replaced. A shape that
// contains the start is not met.
bool CastRay(const Solid&, const btVector3& from, const btVector3& to, RayHit& hit);

// Four triangles of a surface, made ready for many rays. Where there are fewer, the rest is met by none.
struct FourTriangles {
    Vectors corner{}, first{}, second{}, normal{};  // the edges to the other two corners
    std::array<int, 4> numbers{};
};
void FindTriangles(const Solid&, const btVector3& low, const btVector3& high,
                   std::vector<FourTriangles>& found);  // results are added to this
bool CastRay(const Solid&, std::span<const FourTriangles>, const btVector3& from, const btVector3& to, RayHit& hit);

// Moves a convex shape from one place to another, both in the world. Like CastRay; what it overlaps at the start is not
// met.
struct SweepHit {
    float share = 1;
    btVector3 normal{0, 0, 0}, point{0, 0, 0};  // towards the moving shape; where they touch
};
bool CastShape(const btConvexShape&, const btTransform& from, const btTransform& to, const btCollisionShape&,
               const btTransform& place, SweepHit& hit);

struct Gap {
    float distance = SIMD_INFINITY;  // metres between the shapes; below 0, they overlap by this
    btVector3 normal{0, 0, 0};       // towards the first shape
    btVector3 point{0, 0, 0};        // on the second one, where they are nearest
};

// In the world. Of a surface, only what lies within reach of the first shape's box counts.
Gap GapBetween(const btConvexShape&, const btTransform&, const btCollisionShape&, const btTransform&, float reach = 0);

// Whether there is no gap, for a fraction of the work.
bool Touch(const btConvexShape&, const btTransform&, const btCollisionShape&, const btTransform&);

}  // namespace engine
