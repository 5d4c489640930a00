#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "game/framework/io/json.h"
#include "game/qa/automation/search.h"

namespace game {

// What a run waits for, and how things are, for whoever shall say how it goes on.
struct Stuck {
    std::string_view kind;  // element, goal, exception or pause
    std::string_view target, reason, step;
    int line;
    std::string_view text, log;  // of the line; of the run
};
Json::Map DescribeStuck(const Stuck&);

// What a line of a tour looks for, described as search.h has it or by its name.
std::optional<Search> SearchIn(const std::string& line);

}  // namespace game
