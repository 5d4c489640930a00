#pragma once

#include <string>

#include "game/framework/io/json.h"

namespace game {

// Shows live pictures in a browser, and the figures that come along. `base` stands before the paths that it asks.
// `iceServers` lead from network to network: a list as browsers take it.
std::string LivePage(const std::string& base, const std::string& authorization, const Json& iceServers = {});

void EndLivePictures();  // stops them for everybody who watches

}  // namespace game
