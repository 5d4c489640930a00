#pragma once

#include "engine/physics/bullet.h"

namespace engine {

class SurfaceContact;
class BodyOnSurface;

// Bullet's ways to find contacts, and a quicker one between a convex solid and a mesh: most triangles whose boxes meet that of
// the solid lie beside it all the same. One look along the normal tells, where Bullet would search for the closest points. Capsules,
// on which a truck without tyres rides, need no search at all.
class CollisionWays final : public btDefaultCollisionConfiguration {
public:
    CollisionWays();
    btCollisionAlgorithmCreateFunc* getCollisionAlgorithmCreateFunc(int typeA, int typeB) override;

private:
    template <class Way, bool swapped> struct Create final : btCollisionAlgorithmCreateFunc {
        btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo&,
                                                       const btCollisionObjectWrapper*,
                                                       const btCollisionObjectWrapper*) override;
    };
    Create<SurfaceContact, false> solidOnSurface_;
    Create<SurfaceContact, true> surfaceUnderSolid_;
    Create<BodyOnSurface, false> bodyOnSurface_;
    Create<BodyOnSurface, true> surfaceUnderBody_;
};

}  // namespace engine
