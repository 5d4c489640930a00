#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

// Lets go of the brake of a wheel that locks.
void CarController::DoABS() {
    for (const Ref<Wheel>& wheel : allWheels) {
        absTriggered = -wheel->longitudinalSlip >= absThreshold + 1;
        wheel->brake = absTriggered ? 0 : brake;
    }
}

// Takes throttle away by the first wheel that spins.
void CarController::DoTCS() {
    for (const Ref<Wheel>& wheel : allWheels) {
        const float excess =
            bothDirections ? std::max(wheel->longitudinalSlip, std::abs(wheel->lateralSlip)) : wheel->longitudinalSlip;
        tcsTriggered = excess >= tcsThreshold + 1;
        if (!tcsTriggered) continue;
        throttle -= excess;
        return;
    }
}

// Brakes the front wheel on the side that the truck slides to.
void CarController::DoESP() {
    const Transform& place = GetTransform();
    const Vec3 way = Normalise(back->Velocity() - place.Up() * Dot(back->Velocity(), place.Up()));
    const float slide = std::asin(std::clamp(Dot(place.Up(), Cross(place.Forward(), way)), -1.f, 1.f));
    espTriggered = fVelo >= 1 && std::abs(slide) > 0.1f;
    if (!espTriggered) return;
    Wheel& wheel = *allWheels[slide < 0 ? 0 : 1];
    wheel.brake = Clamp01(wheel.brake + std::abs(slide) * espStrength);
}

}  // namespace game
