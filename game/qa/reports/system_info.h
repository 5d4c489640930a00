#pragma once

#include "game/framework/io/json.h"

namespace game {

// The machine, the program and its settings, as testers want to read them. Main thread.
Json::Map CaptureSystemInfo();

}  // namespace game
