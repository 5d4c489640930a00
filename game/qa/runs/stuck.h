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
    std::string_view log;
};
Json::Map DescribeStuck(const Stuck&);

// What a line of a tour looks for, if it describes it as search.h has it.
std::optional<Search> SearchIn(std::string_view line);

}  // namespace game
