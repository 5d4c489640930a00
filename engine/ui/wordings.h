#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::ui {

// Tours name texts in English. If the game shows another language, this function gives its texts for an English one: those
// equal to it, or all that contain it.
inline std::function<std::vector<std::string>(std::string_view english, bool isWhole)> wordings;

}  // namespace engine::ui
