#pragma once

#include <span>

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"

namespace game::PhysicsHelper {

// Lets two groups pass through each other, as ghost trucks do, or meet again. Colliders that are gone or off are left out.
inline void IgnoreCollisions(std::span<const engine::Ref<engine::Collider>> colliders1,
                             std::span<const engine::Ref<engine::Collider>> colliders2, bool ignore) {
    for (const auto& a : colliders1)
        for (const auto& b : colliders2)
            if (a && b && a->Enabled() && b->Enabled()) engine::Physics::Ignore(*a, *b, ignore);
}

}  // namespace game::PhysicsHelper
