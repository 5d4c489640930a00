#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "game/framework/io/json.h"
#include "game/qa/automation/search.h"

namespace game {

// The step that a run can't get past, with the state of the game, for the person who must decide how it goes on.
struct Stuck {
    std::string_view kind;  // element, goal, exception or pause
    std::string_view target, reason, step;
    int line;
    std::string_view action;  // what was done last
    Json::Map more;           // what only this kind of trouble has
    std::string_view log;
};
Json::Map DescribeStuck(const Stuck&);

// The target of a tour's line, given as a description (see search.h) or by its name.
std::optional<Search> SearchIn(const std::string& line);

}  // namespace game
