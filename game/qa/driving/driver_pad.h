#pragma once

#include <memory>

#include "engine/input/device.h"

namespace game {

// The controller of those who drive in tours. It stays when they stop: the game pauses if the one that was used last is gone.
inline engine::Pad& DriverPad() {
    static std::shared_ptr<engine::Pad> pad;
    if (!pad || !pad->Added()) pad = engine::Pad::Add("DriverPad");
    return *pad;
}

}  // namespace game
