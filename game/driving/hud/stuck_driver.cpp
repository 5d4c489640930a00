#include "game/driving/hud/stuck_driver.h"

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

bool StuckDriver::Update(const TruckRoot& truck, float seconds) {
    constexpr float kTries = 3, kAway = 2.5f, kTurned = 60, kPressed = 0.5f;  // seconds, metres, degrees, share of the pedal
    const Vec3 here = truck.chassis->GetTransform().Position();
    // Donuts are driven on the spot, too, and before the start engines are revved.
    const bool gotAway = Distance(here, from_) > kAway || std::abs(DeltaAngle(heading_, truck.yAngle)) > kTurned;
    const bool wasHelped = std::exchange(respawned_, truck.respawnTime) != truck.respawnTime;
    if (gotAway || wasHelped || truck.hold->IsKeptOnSpot()) from_ = here, heading_ = truck.yAngle, tried_ = 0;
    else if (std::max(truck.pedals.throttle, truck.pedals.braking) > kPressed) tried_ += seconds;
    return tried_ >= kTries;
}

}  // namespace game
