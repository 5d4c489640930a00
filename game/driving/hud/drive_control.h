#pragma once

#include <cstdint>

#include "engine/core/flags.h"

namespace game {

// The controls of the drive HUD. The numbers are known to scripts.
enum class DriveControl : uint32_t {
    None = 0,
    Steering = 1,
    Throttle = 2,
    Camera = 4,
    Respawn = 8,
    RearSteer = 16,
    Repair = 32,
    Fire = 64,
    Exhaust = 128,
    PatrolLight = 256,
    Pause = 512,
    Screenshot = 1024,
    Tcs = 2048,
    JoystickLeft = 4096,
    JoystickRight = 8192,
    DamageIndicator = 16384,
    FailureFeed = 32768,
    Clutch = 65536,  // has no control on the screen
    Actions = Fire | Exhaust | PatrolLight,
    Failures = DamageIndicator | FailureFeed,
    All = 131071,
};
constexpr void AreFlags(DriveControl) {}
using engine::operator|;
using engine::operator&;

}  // namespace game
