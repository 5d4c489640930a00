#pragma once

#include <string>

#include "engine/core/path.h"

namespace game {

engine::Path TestRunFolder();  // of the pictures and the report of the newest run
std::string WhatIsThere();     // names of all that could be pressed now, for whoever looked for something else

}  // namespace game
