#pragma once

#include <functional>

namespace game {

// Runs what blocks for long and needs the main thread meanwhile: while time is stepped, that waits for all Workers. When the
// program ends it calls `stop`, and waits for the work.
void BeginRequestThread(std::function<void()> work, std::function<void()> stop);

}  // namespace game
