#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/qa/remote/remote_route.h"

namespace game {

// Turns a program's request for an action, such as {"action":"click","text":"PLAY"}, into steps of a tour. Waits until its
// target is on the screen.
engine::Task<std::vector<std::string>> StepsOfAction(RemoteRequest);

// Does it. Throws why it couldn't.
engine::Task<std::vector<std::string>> DoAction(RemoteRequest);

}  // namespace game
