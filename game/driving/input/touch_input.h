#pragma once

#include "game/driving/input/input_base.h"

namespace game {

enum class InputMode { Tap, Accelerometer, Joystick };

// The player: pads on the screen, tilt, keyboard and controller. Keyboard and controller win.
class InputiPhone final : public InputBase {
public:
    InputMode steeringMode, throttleMode;
    bool AllowInput = false;     // false before the start, and while a run is frozen
    float ThrottleOverride = 0;  // what a mode forces meanwhile
    bool ThrottleOverrideUsed = false;
    float cooldown = 2;  // seconds until the next respawn or action counts

    InputiPhone(InputMode steering, InputMode throttle);

    void OnSteerChanged(int value) { steeringPosition = value; }
    void OnThrottleChanged(int value);
    void OnResetThrottleAndSteer();

    void ManualFixedUpdate(CarController&) override;


private:
    void ReadPads(const CarController&);
    void ReadActions();
    void Freeze();

    int steeringPosition = 0, throttlePosition = 0, brakePosition = 0;
};

}  // namespace game
