#pragma once

#include "game/driving/input/touch_input.h"

namespace game {

// Whether the device may shake in the player's hands. A desktop cannot.
struct Vibration {
    static inline bool vibration = false;
    static void Vibrate() {}
};

// How the player wants to drive with the controls on the screen.
struct UIControls {
    InputMode steeringMode = InputMode::Tap, throttleMode = InputMode::Tap;
    float sensitivity = 0.5f;  // sensitivity of the steering, 0 to 1

    static UIControls Retrieve();  // read from the save store, or these defaults. Also sets Vibration
};

}  // namespace game
