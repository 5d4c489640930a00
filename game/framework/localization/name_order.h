#pragma once

#include <string>
#include <string_view>

namespace game {

// For every list by name: sort by these, as by numbers, and names stand where the player's language has them. "green" comes
// before "Zebra", and Ärger before Zorro. Never for finding out whether two names are the same.
std::string NameOrder(std::string_view name);

}  // namespace game
