#pragma once

#include "engine/core/maths.h"

namespace engine {
class Body;
class Transform;
}  // namespace engine

namespace game {

// A loose part that hangs from a truck on a body of its own. Left behind by a respawn, its joint would drag the truck back.
class IRespawnTarget {
public:
    virtual ~IRespawnTarget() = default;

    virtual engine::Body* AttachedBody() const = 0;  // the body that the object hangs from; nullptr: none
    virtual void OnRespawn(engine::Vec3 oldPivot, engine::Vec3 newPivot, engine::Quat deltaRot) = 0;
};

namespace RespawnTargets {

void Add(IRespawnTarget&);
void Remove(IRespawnTarget&);  // must be called before the target is destroyed

// Moves everything that hangs from a truck along when the truck is put elsewhere.
void FollowTruck(const engine::Transform& truck, engine::Vec3 oldPosition, engine::Quat oldRotation);

// What most targets do when they are told: the part goes along, and is at rest.
void Carry(engine::Transform& part, engine::Vec3 oldPivot, engine::Vec3 newPivot, engine::Quat deltaRot);

}  // namespace RespawnTargets
}  // namespace game
