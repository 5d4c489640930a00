#include "game/qa/profiler/memory_governor.h"

#include <atomic>
#include <string>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/qa/profiler/memory_map.h"

using namespace engine;

namespace game::SnagwireMemoryGovernor {

static constexpr double kHold[] = {0, 90, 30};  // seconds that each level lasts at least

static std::atomic<int> current = 0;
static double since = 0;

int Level() { return current; }
const char* Name(int level) { return level > 1 ? "critical" : level > 0 ? "elevated" : "normal"; }

static void Apply(int level) {
    const int previous = current.exchange(level);
    since = Time::Real();
    Log::Info(std::string("[Snagwire.SnagwireMem] pressure ") + Name(level) + " (was " + Name(previous) + ")");
    Changed.Raise({level, previous});
}

void OnLowMemory() {
    ParkPressureSnapshot();  // each time, since memory may stay short for longer than a snapshot is kept
    if (IsCritical()) since = Time::Real();
    else Apply(2);
}

void Tick() {
    if (const int level = current; level > 0 && Time::Real() - since >= kHold[level]) Apply(level - 1);
}

}  // namespace game::SnagwireMemoryGovernor
