#pragma once

#include <string>

namespace game {

// Shows live pictures in a browser, and the figures that come along. `base` stands before the paths that it asks.
std::string LivePage(const std::string& base, const std::string& authorization);

void EndLivePictures();  // for all who watch

}  // namespace game
