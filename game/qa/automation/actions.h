#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/qa/remote/remote_route.h"

namespace game {

// What a program asks for instead of a player's hands: {"action":"click","text":"PLAY"}. Gives the steps of a tour that do it,
// as soon as that is on the screen which it is done to.
engine::Task<std::vector<std::string>> StepsOfAction(RemoteRequest);

}  // namespace game
