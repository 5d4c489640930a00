#pragma once

#include "engine/core/event.h"

// How short the machine is of memory. The testers' tools take less of it then. Main thread, but for the levels.
namespace game::SnagwireMemoryGovernor {

int Level();  // 0 normal, 1 elevated, 2 critical
inline bool IsElevated() { return Level() > 0; }
inline bool IsCritical() { return Level() > 1; }
const char* Name(int level);

struct Change {
    int level, previous;
};
inline constinit engine::Event<Change> Changed;

void OnLowMemory();  // the system says so: critical for 30 s, and elevated for 90 more
void Tick();         // each frame

}  // namespace game::SnagwireMemoryGovernor
