#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// On a prop: a truck that hits it scores "DESTRUCTION", by how fast it was.
class TrickCollision final : public engine::Behaviour {
public:
    float trickMultiplier = 1;

    // Also for those who feel a hit in another way, as cars do a tyre. Nothing unless the collider is a truck's.
    void Report(const engine::Collider& by, float strength) const;

    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<TrickCollision>&);
};

}  // namespace game
