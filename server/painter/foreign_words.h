#pragma once

#include <string>
#include <vector>

namespace game::painter {

// Puts English words in place of those of other languages, as far as the painter has a use for them.
std::vector<std::string> InEnglish(const std::vector<std::string>& words);

}  // namespace game::painter
