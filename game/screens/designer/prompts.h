#pragma once

#include <string>
#include <string_view>

// What players write for the generator.
namespace game {

std::string StripNamePlacement(std::string_view style);  // without what was added to say where the name goes
int CountWords(std::string_view);
std::string TruncatePrompt(std::string_view, int limit);  // with an ellipsis when something is missing; UTF-16 units

}  // namespace game
