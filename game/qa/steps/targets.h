#pragma once

#include <string>

namespace game {

std::string WhatIsThere();  // lists everything that could be pressed now, for the message that something wasn't found

}  // namespace game
