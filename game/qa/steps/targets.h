#pragma once

#include <string>

namespace game {

std::string WhatIsThere();  // all that could be pressed now, for whoever looked for something else

}  // namespace game
