#pragma once

#include <optional>
#include <string>

#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/qa/automation/search.h"

namespace game {

// Something that a test does to the game.
struct TestAction {
    std::string text;              // Click(Text("PLAY")): for the log, and for whoever helps
    Json::Map request;             // the same as a program would ask for it: see /action
    std::optional<Search> target;  // what it needs
};

// Where the target is missing, the run waits for help. Throws a TestFailure if it can't be done.
engine::Task<engine::Value> Do(TestAction);

}  // namespace game
