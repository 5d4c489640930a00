#include "game/levels/objects/zones/occupants.h"

#include "engine/physics/body.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

CarController* TruckOf(const Collider& collider) {
    Body* const body = collider.Trigger() ? nullptr : collider.AttachedBody();
    CarController* const truck = body ? body->Get<CarController>(Where::Above) : nullptr;
    return truck && (truck->chassis == body || truck->front == body || truck->back == body) ? truck : nullptr;
}

}  // namespace game
