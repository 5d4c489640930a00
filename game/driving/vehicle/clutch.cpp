#include "game/driving/vehicle/clutch.h"

#include <cmath>

namespace game {

float Clutch::GetDrag(float engineSpeed, float driveSpeed, float powerMultiplier) {
    pressure = clutchPosition * maxPressure;
    const float difference = engineSpeed - driveSpeed;
    locked = std::abs(difference) < threshold * pressure * area;
    if (locked) return 0;
    const float drag = radius * pressure * area * slidingFriction * powerMultiplier;
    return difference >= 0 ? drag : -drag;
}

}  // namespace game
