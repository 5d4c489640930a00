#pragma once

#include <string>

#include "engine/core/task.h"

namespace game {

class NetworkPlayer;

// For tours and tests: a session without lobby or rules, in whatever arena is open. It is joined, or else hosted, and
// the player is spawned in it. Throws when that fails.
engine::Task<NetworkPlayer*> EnterOpenSession(std::string name);

}  // namespace game
