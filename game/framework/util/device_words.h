#pragma once

#include <array>
#include <string_view>

namespace game {

// What the names of machines are made of. A place in a table is part of such a name: never add, remove or sort.
extern const std::array<std::string_view, 1078> kAdjectives;
extern const std::array<std::string_view, 41> kColours;
extern const std::array<std::string_view, 240> kAnimals;

}  // namespace game
