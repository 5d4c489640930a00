#include "game/driving/hud/controls.h"

#include "game/data/store/settings.h"

namespace game {

using Database::GetSystemProperty;
using Setting = Database::SystemPropertyEnum;

// An unknown number would leave the player without controls.
static InputMode StoredMode(Setting setting) {
    const auto stored = GetSystemProperty(setting);
    const bool known = stored && stored->valInt >= 0 && stored->valInt <= int(InputMode::Joystick);
    return known ? InputMode(stored->valInt) : InputMode::Tap;
}

UIControls UIControls::Retrieve() {
    UIControls controls{StoredMode(Setting::SteeringMode), StoredMode(Setting::ThrottleMode)};
    if (const auto stored = GetSystemProperty(Setting::SteeringSensitivty)) controls.sensitivity = stored->valFloat;
    if (const auto stored = GetSystemProperty(Setting::VibrationEnabled)) Vibration::vibration = stored->valBool;
    return controls;
}

}  // namespace game
