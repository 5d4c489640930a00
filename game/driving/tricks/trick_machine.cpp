#include "game/driving/tricks/trick_machine.h"

#include <algorithm>

#include "engine/core/time.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"

namespace game {

TrickMachine::TrickMachine(const CarController& truck) : truck(truck) {}

void TrickMachine::ManualFastUpdate() {
    OnGroundWheels = int(std::ranges::count_if(truck.allWheels, [](const auto& wheel) { return wheel->onGroundDown; }));
    if (OnGroundWheels == 0) AllWheelsLastAirTime = engine::Time::Now();
}

}  // namespace game
