#pragma once

#include <vector>

#include "engine/core/event.h"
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

    void Initialise(CarController&) override;
    void DeInitialise(CarController&) override;
    void ManualFixedUpdate(CarController&) override;

private:
    void LinkUI(CarController&);
    void OnRespawn(CarController&);
    void ReadPads(const CarController&);
    void ReadActions();
    void Freeze();

    std::vector<engine::Subscription> links;  // to the controls on the screen
    int steeringPosition = 0, throttlePosition = 0, brakePosition = 0;
};

}  // namespace game
