#pragma once

#include "game/framework/io/json.h"

namespace game {

// Where the memory is: what the program holds, and its largest pictures and sounds. Main thread; some milliseconds, so a map is
// used again for 2 s, and much longer when memory is short.
const Json::Map& GetMemoryMap();

}  // namespace game
