#pragma once

#include <BulletCollision/NarrowPhaseCollision/btDiscreteCollisionDetectorInterface.h>

#include <array>

#include "engine/physics/bullet.h"

namespace engine {

using NearestPoints = btDiscreteCollisionDetectorInterface::Result;

// Tells `result` where two convex solids come closest, both in the world, unless they are farther apart than `most` metres.
// Margins count as part of the solids. Who asks again and again keeps `way`, which leads to the first solid as seen from the
// second; at the start it is 0. Then a single look mostly tells that the two are still apart.
void FindNearestPoints(const btConvexShape& first, const btTransform& firstPlace, const btConvexShape& second,
                       const btTransform& secondPlace, float most, btVector3& way, NearestPoints& result);

// Whether two convex solids touch, both in the world. Needs no way out, and so no search of Bullet's.
bool SolidsTouch(const btConvexShape& first, const btTransform& firstPlace, const btConvexShape& second,
                 const btTransform& secondPlace);

// Like FindNearestPoints, but by Bullet's own search. It takes ten times as long and often stops a little too early, but it alone finds the way out
// where solids overlap by more than their margins.
void FindWayOut(const btConvexShape& first, const btTransform& firstPlace, const btConvexShape& second,
                const btTransform& secondPlace, float most, NearestPoints& result);

// The shortest way from a triangle to a solid, without margins.
struct ShortestWay {
    enum What { Found, Wide, Through } what;  // Wide: longer than asked for; Through: there is none, since the two overlap
    btVector3 way, end;                       // where it ends on the solid
};
// `pose` is where the solid is, seen from the triangle. `near` is any point of the solid; the closer it is, the quicker this is.
ShortestWay FindShortestWay(const std::array<btVector3, 3>& triangle, const btConvexShape& solid, const btTransform& pose,
                            const btVector3& near, float most);

}  // namespace engine
