#pragma once

#include <string>
#include <string_view>

namespace game::LocalProfanityFilter {

// A player's text with a harmless word for each offensive one. Only whole words count, whatever their case and punctuation.
// The words come out on one line, a space apart.
std::string CleanProfanities(std::string_view);

// The same for names and titles, which stand there for longer: whenever and wherever one is asked for, it has become the same.
std::string CleanName(std::string_view);

}  // namespace game::LocalProfanityFilter
