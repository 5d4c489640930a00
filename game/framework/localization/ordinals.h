#pragma once

#include <string>

// Places in results: 1st, 2nd, 3rd. Numbers below 1 stay numbers.
namespace game {

std::string ToFormattedOrdinal(int place);  // English
std::string ToLocalizedOrdinal(int place);  // in the language of the player

}  // namespace game
