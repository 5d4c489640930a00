#pragma once

#include <string>

#include "engine/core/task.h"

namespace game::HomeServer {

// The server that a friend runs for a few players, as in "./play --with 192.168.0.12". It tells what else the connection needs,
// and later starts need neither. Call it before the connection starts: it asks only a server that is new, and for seconds at
// most. A silent one is asked again and again meanwhile, and the connection starts when it answers. If another server has a known
// one's address, the player is asked whether to connect to that.
engine::Task<> Find();

// Whether another server than before answers there, and the player hasn't connected to it. It takes no login with the former one's keys.
bool IsReplaced();

// The address that friends type after "--with". Empty: the game has no such server, or only this machine can reach it.
std::string Address();

}  // namespace game::HomeServer
