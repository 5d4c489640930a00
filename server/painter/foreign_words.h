#pragma once

#include <string>
#include <vector>

namespace game::painter {

// Translates words of other languages into English, if the painter can use them.
std::vector<std::string> InEnglish(const std::vector<std::string>& words);

}  // namespace game::painter
