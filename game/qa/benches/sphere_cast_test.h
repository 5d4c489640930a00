#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Lowers a ball to the ground below it in each frame, and logs how the distance that physics reports compares with that to
// the point it hit. A line renderer on its object shows the way.
class SphereCastTest final : public engine::Behaviour {
public:
    uint32_t layerMask = ~0u;

    void OnUpdate() override;

    static void Describe(engine::Type<SphereCastTest>&);
};

}  // namespace game
