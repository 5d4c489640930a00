#pragma once

#include <string_view>

namespace game::TestReport {

// The lines of tours that testers have played, in the log: what the game says follows from them.
void Started(std::string_view line);
void Done(std::string_view line);
void Failed(std::string_view line, std::string_view reason);

}  // namespace game::TestReport
