#pragma once

#include "engine/physics/bullet.h"

namespace engine {

class SolidsContact;
class SurfaceContact;
class BodyOnSurface;

// Tells Bullet how to find contacts between two shapes. Where a hull or a mesh takes part, quicker ways replace Bullet's own.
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
    Create<SolidsContact, false> solids_;
    Create<SurfaceContact, false> solidOnSurface_;
    Create<SurfaceContact, true> surfaceUnderSolid_;
    Create<BodyOnSurface, false> bodyOnSurface_;
    Create<BodyOnSurface, true> surfaceUnderBody_;
};

}  // namespace engine
