#pragma once

#include "engine/core/maths.h"

namespace game {

// Ties a point to a few corners of one DamageTarget: a flag or a tarp follows the dents, and lets go with the metal.
struct BodyAnchor {
    int Id = 0;  // means something to its own target alone

    bool IsValid() const { return Id != 0; }
};

struct AnchorPose {
    engine::Vec3 worldPosition;
    engine::Quat worldRotation;
    engine::Vec3 localDrift;  // since it was bound, in the mesh's space; as the next
    engine::Quat localDeltaRotation;
    float stretch01 = 1;      // at 1 it lets go
    float aliveFraction = 0;  // of its corners
    bool released = true;
};

}  // namespace game
