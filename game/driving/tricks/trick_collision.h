#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// A component on a prop: a truck that hits it scores "DESTRUCTION", by how fast it was.
class TrickCollision final : public engine::Behaviour {
public:
    float trickMultiplier = 1;

    // Scores a hit if the collider belongs to a truck. Also called by things that learn of a hit in other ways, such as cars
    // that a tyre crushes.
    void Report(const engine::Collider& by, float strength) const;

    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<TrickCollision>&);
};

}  // namespace game
