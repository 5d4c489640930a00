#pragma once

#include <string>

namespace game {

std::string LivePage(const std::string& authorization);  // shows live pictures in a browser, and the figures that come along

}  // namespace game
