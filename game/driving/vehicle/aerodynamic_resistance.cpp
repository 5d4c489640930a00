#include "game/driving/vehicle/aerodynamic_resistance.h"

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

void AerodynamicResistance::Initialise(Body& moving) {
    body = &moving;
    carController = Get<CarController>();
}

void AerodynamicResistance::OnPhysics() {
    if (!body) return;
    const float squared = Dot(body->Velocity(), body->Velocity());
    dragForce = squared <= 0.001f ? 0 : Cx * 0.5f * Area * rho * squared;
    if (carController && !carController->inputController->isBase) body->AddForce(GetTransform().Forward() * -dragForce);
}

void AerodynamicResistance::Describe(Type<AerodynamicResistance>& t) {
    t.Name("AerodynamicResistance").Base<Behaviour>();
    t.Field("Cx", &AerodynamicResistance::Cx);
    t.Field("Area", &AerodynamicResistance::Area);
}

}  // namespace game
