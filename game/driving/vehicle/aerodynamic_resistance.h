#pragma once

#include "engine/scene/behaviour.h"

namespace engine {
class Body;
}

namespace game {

class TruckRoot;

// The air holds a truck back, along its length. A truck does not start this by itself: top speeds are tuned without it.
class AerodynamicResistance final : public engine::Behaviour {
public:
    static constexpr float rho = 1.2041f;  // kg/m³

    float cx = 0.3f, area = 1.858f;  // area: m², seen from the front
    float dragForce = 0;             // N, in the last step

    void Initialise(engine::Body&);
    void DeInitialise() { body_ = nullptr; }

    void OnPhysics() override;

    static void Describe(engine::Type<AerodynamicResistance>&);

private:
    engine::Ref<engine::Body> body_;
    engine::Ref<TruckRoot> carController_;
};

}  // namespace game
