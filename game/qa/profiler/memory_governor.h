#pragma once

#include "engine/core/event.h"

// Tells how short of memory the machine is. The testers' tools use less of it then. Only the functions about levels may be
// called on any thread.
namespace game::SnagwireMemoryGovernor {

int Level();  // 0 normal, 1 elevated, 2 critical
inline bool IsElevated() { return Level() > 0; }
inline bool IsCritical() { return Level() > 1; }
const char* Name(int level);

struct Change {
    int level, previous;
};
inline constinit engine::Event<Change> Changed;

void OnLowMemory();  // called when the system says so: the level is critical for 30 s, and elevated for 90 more
void Tick();         // each frame

}  // namespace game::SnagwireMemoryGovernor
