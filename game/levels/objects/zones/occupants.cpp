#include "game/levels/objects/zones/occupants.h"

#include "engine/physics/body.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

TruckRoot* TruckOf(const Collider& collider) {
    Body* const body = collider.Trigger() ? nullptr : collider.AttachedBody();
    TruckRoot* const truck = body ? body->Get<TruckRoot>(Where::Above) : nullptr;
    return truck && (truck->chassis == body || truck->front == body || truck->back == body) ? truck : nullptr;
}

}  // namespace game
