#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// The edge of an arena or of a player's level. The walls below this object keep trucks in. They are far higher than the barrier
// that is seen there, so chase cameras pass them, and look over the barrier from outside. Walls of a layer of their own stop
// them before the stands.
class LowEdge final : public engine::Behaviour {
public:
    float height = 1.6f;  // height of the barrier, metres

    static uint32_t BehindIt();  // the layer of what stands behind an edge. Nothing collides with it

    // The least height from which a camera at this place sees the truck over the barrier. -infinity: that isn't in its way.
    float HeightToSee(engine::Vec3 truck, engine::Vec3 camera) const;

    static void Describe(engine::Type<LowEdge>&);
};

}  // namespace game
