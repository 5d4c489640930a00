#pragma once

#include <string>

#include "engine/core/path.h"

namespace game {

engine::Path TestRunFolder();  // of the pictures and the report of the newest run
void CancelRunFromAfar();      // if there is one

}  // namespace game
