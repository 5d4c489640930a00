#pragma once

#include "game/framework/io/json.h"

namespace game {

// Where the memory is: what the program holds, and its largest pictures and sounds. Main thread; some milliseconds, so a map is
// used again for 2 s, and much longer when memory is short.
const Json::Map& GetMemoryMap();

int ResidentMegabytes();  // of the machine's memory that the program uses

// For a report that memory ran out: the map from before. Parked at each change of the scene; empty when that is too long ago.
void ParkPressureSnapshot();
Json::Map GetParkedPressureSnapshot();  // any thread

}  // namespace game
