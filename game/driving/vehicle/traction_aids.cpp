#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "game/driving/vehicle/traction_aids.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_grip.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

// Lets go of the brake of a wheel that locks.
void TractionAids::DoABS() {
    for (const Ref<Wheel>& wheel : truck_.allWheels) {
        absTriggered = -wheel->contact.longitudinalSlip >= absThreshold + 1;
        wheel->brake = absTriggered ? 0 : truck_.brake;
    }
}

// Reduces the throttle as soon as a wheel spins.
void TractionAids::DoTCS() {
    for (const Ref<Wheel>& wheel : truck_.allWheels) {
        const float excess = bothDirections ? std::max(wheel->contact.longitudinalSlip, std::abs(wheel->contact.lateralSlip))
                                            : wheel->contact.longitudinalSlip;
        tcsTriggered = excess >= tcsThreshold + 1;
        if (!tcsTriggered) continue;
        truck_.throttle -= excess;
        return;
    }
}

// Brakes the front wheel on the side that the truck slides to.
void TractionAids::DoESP() {
    const Transform& place = truck_.GetTransform();
    const Vec3 way = Normalise(truck_.back->Velocity() - place.Up() * Dot(truck_.back->Velocity(), place.Up()));
    const float slide = std::asin(std::clamp(Dot(place.Up(), Cross(place.Forward(), way)), -1.f, 1.f));
    espTriggered = truck_.fVelo >= 1 && std::abs(slide) > 0.1f;
    if (!espTriggered) return;
    Wheel& wheel = *truck_.allWheels[slide < 0 ? 0 : 1];
    wheel.brake = Clamp01(wheel.brake + std::abs(slide) * espStrength);
}

void TractionAids::SetTractionControl(bool enabled) {
    tractionControlEnabled_ = enabled;
    for (const Ref<Wheel>& wheel : truck_.allWheels)
        if (wheel) wheel->grip->tractionControlEnabled = enabled;
}

}  // namespace game
