#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/qa/remote/remote_route.h"

namespace game {

// Turns a program's request for an action, such as {"action":"click","text":"PLAY"}, into steps of a tour. Waits until its
// target is on the screen.
engine::Task<std::vector<std::string>> StepsOfAction(RemoteRequest);

struct ActionDone {
    std::vector<std::string> steps;
    engine::Value outcome;  // for scripts: see outcome.h
};
// Does it. Throws why it couldn't, unless the request says that what is missing doesn't matter.
engine::Task<ActionDone> DoAction(RemoteRequest);

}  // namespace game
