#pragma once

namespace game {

// Couples engine and wheels: it slips until both sides turn alike, then it is locked.
class Clutch {
public:
    float slidingFriction = 0.27f, radius = 0.15f, area = 1;  // the radius in metres
    float maxPressure = 20000, maxTorque = 0;
    float threshold = 0.005f;  // the clutch locks when the speeds differ by less than this times its pressure and area
    float pressure = 0;
    float clutchPosition = 0;  // 0 open, 1 closed
    bool locked = false;

    // The torque that it passes while it slips; 0 when locked. Speeds in rad/s.
    float GetDrag(float engineSpeed, float driveSpeed, float powerMultiplier);
};

}  // namespace game
