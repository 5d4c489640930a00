#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::ui {

// Tours name texts in English. A game that speaks other languages tells here what it shows for one: of whole texts, or of all
// that hold it.
inline std::function<std::vector<std::string>(std::string_view english, bool isWhole)> wordings;

}  // namespace engine::ui
