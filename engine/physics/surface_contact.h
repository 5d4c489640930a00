#pragma once

#include "engine/physics/bullet.h"

namespace engine {

class SurfaceContact;
class BodyOnSurface;

// Tells Bullet how to find contacts between two shapes. Between a convex solid and a mesh, a quicker way replaces Bullet's own:
// most triangles whose boxes meet that of the solid don't touch it. One look along their normals shows this, while Bullet
// would search for the closest points. Capsules, on which a truck without tyres rides, need no search at all.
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
