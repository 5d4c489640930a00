#pragma once

#include <string_view>

namespace game::TestReport {

// Writes into the log which lines of tours testers play, since the game's next messages follow from them.
void Started(std::string_view line);
void Done(std::string_view line);
void Failed(std::string_view line, std::string_view reason);

}  // namespace game::TestReport
