#pragma once

#include "engine/scene/behaviour.h"

namespace game {

class Wheel;

// Hears of everything that can hurt a truck.
class DamageController : public engine::Behaviour {
public:
    bool failuresEnabled = false;  // mechanical failures may happen
    int destroyedWheels = 0;
    bool TouchesGround() const { return false; }  // with the body, not with its wheels

    void WheelSample(const Wheel&) {}                             // in each physics step
    void DriveSample(float rpmShare, float torque) {}             // the same
    void WheelCollision(const Wheel&, int layer, float power) {}  // a hard hit
    void BodyCollision(const engine::Collision&) {}

    static void Describe(engine::Type<DamageController>&);
};

}  // namespace game
