#pragma once

#include <string>

#include "engine/core/task.h"

namespace game {

class NetworkPlayer;

// For tours and tests: joins a session without lobby or rules in the open arena, or else hosts one, and spawns the player in
// it. Throws if that fails.
engine::Task<NetworkPlayer*> EnterOpenSession(std::string name);

}  // namespace game
