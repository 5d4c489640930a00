#include "game/driving/vehicle/aerodynamic_resistance.h"

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

void AerodynamicResistance::Initialise(Body& moving) {
    body_ = &moving;
    carController_ = Get<TruckRoot>();
}

void AerodynamicResistance::OnPhysics() {
    if (!body_) return;
    const float squared = Dot(body_->Velocity(), body_->Velocity());
    dragForce = squared <= 0.001f ? 0 : cx * 0.5f * area * rho * squared;
    if (carController_ && !carController_->inputController->isBase) body_->AddForce(GetTransform().Forward() * -dragForce);
}

void AerodynamicResistance::Describe(Type<AerodynamicResistance>& t) {
    t.Name("AerodynamicResistance").Base<Behaviour>();
    t.Field("Cx", &AerodynamicResistance::cx);
    t.Field("Area", &AerodynamicResistance::area);
}

}  // namespace game
