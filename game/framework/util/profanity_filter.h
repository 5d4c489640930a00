#pragma once

#include <string>
#include <string_view>

namespace game::LocalProfanityFilter {

// A player's text with a harmless word for each offensive one. Only whole words count, whatever their case and punctuation.
// The words come out on one line, a space apart.
std::string CleanProfanities(std::string_view);

// Like CleanProfanities, for names and titles, which are shown for longer: the same text always gives the same result.
std::string CleanName(std::string_view);

}  // namespace game::LocalProfanityFilter
