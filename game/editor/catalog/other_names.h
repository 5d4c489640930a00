#pragma once

#include <string>
#include <string_view>

namespace game {

// Other words for a prop with this English name, so that a search finds it: "barrel" for an oil drum.
std::string OtherNames(std::string_view name);

}  // namespace game
