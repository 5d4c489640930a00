#pragma once

#include <cstdint>

namespace game {

// How often this thread has taken memory by `new` since it began, and how many bytes. 0 under sanitizers, which replace `new`
// themselves.
inline thread_local int64_t allocationsOfThread = 0, allocatedByThread = 0;

}  // namespace game
